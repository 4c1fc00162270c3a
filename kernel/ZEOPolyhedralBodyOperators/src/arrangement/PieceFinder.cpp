#include "PieceFinder.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>
#include <utility>

namespace Arrangement {

namespace {

bool IsLonger(const Contact& one, const Contact& two) {
  return std::tuple(-one.length, one.bar) < std::tuple(-two.length, two.bar);
}

}  // namespace

PieceFinder::PieceFinder(int nbPatches, int nbBars, std::vector<Contact> contacts)
    : _contact(std::move(contacts)),
      _isParted(_contact.size()),
      _size(nbPatches, 1),
      _roundOfBar(nbBars),
      _roundOfPatch(nbPatches) {
  for (int i = 0; i < nbPatches; ++i) _parent.push_back(i);
  std::ranges::stable_sort(_contact, IsLonger);
}

void PieceFinder::AddCutter(std::vector<Contact> contacts) { _ofCutter.push_back(std::move(contacts)); }

UnionFind PieceFinder::Run() {
  Contacts open;
  for (const Contact& contact : _contact) open.push_back(&contact);
  Divide(0, static_cast<int>(_ofCutter.size()), std::move(open));
  UnionFind pieces(static_cast<int>(_parent.size()));
  for (std::size_t i = 0; i < _contact.size(); ++i)
    if (!_isParted[i]) pieces.Join(_contact[i].one, _contact[i].two);
  return pieces;
}

// `open`: the contacts that these cutters may part.
void PieceFinder::Divide(int beginCutter, int endCutter, Contacts open) {
  const std::size_t nbJoined = _joined.size();
  ++_round;
  for (int cutter = beginCutter; cutter < endCutter; ++cutter)
    for (const Contact& contact : _ofCutter[cutter])
      _roundOfBar[contact.bar] = _roundOfPatch[Find(contact.one)] = _roundOfPatch[Find(contact.two)] = _round;
  JoinUntouched(open);
  std::erase_if(open, [this](const Contact* contact) { return AreJoined(*contact); });
  if (const int middle = (beginCutter + endCutter) / 2; middle > beginCutter) {
    Divide(beginCutter, middle, open);
    Divide(middle, endCutter, std::move(open));
  } else {
    CutBy(beginCutter, open);
  }
  TakeBackJoins(nbJoined);
}

void PieceFinder::JoinUntouched(const Contacts& open) {
  const auto join = [&](Contact::Kind kind, auto&& mayJoin) {
    for (const Contact* contact : open)
      if (contact->kind == kind && _roundOfBar[contact->bar] != _round)
        if (const int one = Find(contact->one), two = Find(contact->two); mayJoin(one, two)) Join(one, two);
  };
  join(Contact::Joined, [](int, int) { return true; });
  // What no cutter touches is parted from nothing, and so goes with the first neighbour.
  join(Contact::Doubtful,
       [this](int one, int two) { return _roundOfPatch[one] != _round || _roundOfPatch[two] != _round; });
}

void PieceFinder::CutBy(int cutter, const Contacts& open) {
  std::map<int, std::set<int>> parted;  // by set of patches: those that the cutter parts from it
  for (const Contact& contact : _ofCutter[cutter])
    if (contact.kind == Contact::Joined) Join(contact.one, contact.two);
  std::vector<Contact> doubtful;
  for (const Contact* contact : open)
    if (contact->kind == Contact::Doubtful && _roundOfBar[contact->bar] != _round) doubtful.push_back(*contact);
  for (const Contact& contact : _ofCutter[cutter]) {
    if (contact.kind == Contact::Doubtful) doubtful.push_back(contact);
    if (contact.kind != Contact::Parted || AreJoined(contact)) continue;  // It goes round the end of the cut.
    parted[Find(contact.one)].insert(Find(contact.two));
    parted[Find(contact.two)].insert(Find(contact.one));
  }
  std::ranges::stable_sort(doubtful, IsLonger);
  for (const Contact& contact : doubtful) {
    const int one = Find(contact.one), two = Find(contact.two);
    if (one == two || parted[one].contains(two)) continue;
    Join(one, two);
    const int joined = Find(one), gone = joined == one ? two : one;
    for (const int other : std::exchange(parted[gone], {})) {
      parted[other].erase(gone);
      parted[other].insert(joined);
      parted[joined].insert(other);
    }
  }
  for (const Contact* contact : open) _isParted[contact - _contact.data()] |= !AreJoined(*contact);
}

void PieceFinder::Join(int one, int two) {
  one = Find(one);
  two = Find(two);
  if (one == two) return;
  if (_size[one] < _size[two]) std::swap(one, two);
  _parent[two] = one;
  _size[one] += _size[two];
  _roundOfPatch[one] = std::max(_roundOfPatch[one], _roundOfPatch[two]);
  _joined.push_back(two);
}

void PieceFinder::TakeBackJoins(std::size_t count) {
  for (; _joined.size() > count; _joined.pop_back()) {
    const int patch = _joined.back();
    _size[_parent[patch]] -= _size[patch];
    _parent[patch] = patch;
  }
}

}  // namespace Arrangement
