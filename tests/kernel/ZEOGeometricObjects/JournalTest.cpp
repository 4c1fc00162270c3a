/*
 * Checks a journal that records which objects an operation made from which others, and how Tass
 * compacts it. Story turns short texts into items and back, so that cases can be written as
 * strings; one letter stands for the same object throughout a story. Tables cover single rules,
 * and a random test compares the answers of a journal before and after compacting. Other tests
 * insert journals into each other, edit items and ask about objects that have left their factory.
 */
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <sstream>
#include <string>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// A journal written as text: "21 FP>E" is an item of type 21 from F and P to E, "21 F>R #2" carries the info 2, "x P"
// removes P from its factory. Capital letters are edges, small ones vertices.
class Story {
 public:
  Story() : journal(new ZEOKVXJournalList(nullptr)) {}
  explicit Story(const std::string& text) : Story() { Write(*journal, text); }

  void Write(ZEOKVXJournalList& to, const std::string& text) {
    std::istringstream items(text);
    // An item needs its '>' even if one side is empty, as in "26 P>", because the position of that
    // sign separates the two lists. Blanks after a semicolon are skipped.
    for (std::string item; std::getline(items, item, ';');) {
      std::istringstream words(item);
      std::string type, objects, info;
      words >> type >> objects >> info;
      if (type == "x") {
        // The object leaves the factory, but `_objects` and the journal still have its pointer, so
        // later questions about this letter mean the same object.
        _factory->Remove(Get(objects[0]));
      } else {
        const std::size_t middle = objects.find('>');
        to.Report(std::stoi(type), GetAll(objects.substr(0, middle)), GetAll(objects.substr(middle + 1)),
                  info.empty() ? nullptr : new ZEOKVXJournalInfo(std::stoi(info.substr(1))));
      }
    }
  }

  std::string Read() const {
    std::string text;
    // Next gives the first item for null, and null after the last one.
    for (const ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(item)) {
      ZEOListPtrZEOGeometry firsts, lasts;
      item->GetFirstObjs(firsts);
      item->GetLastObjs(lasts);
      text += (text.empty() ? "" : "; ") + std::to_string(item->GetType()) + " " + Name(firsts) + ">" + Name(lasts);
      if (item->GetInfo()) text += " #" + std::to_string(item->GetInfo()->GetNumber());
    }
    return text;
  }

  std::string Lasts(char object, int request = 1) {
    ZEOListPtrZEOGeometry lasts;
    ZEORawCollPV infos;
    journal->FindLasts(Get(object), lasts, request, &infos);
    // The journal must supply one info entry per object found, so that the two lists can be read
    // side by side.
    EXPECT_EQ(infos.Size(), lasts.Size());
    return Name(lasts);
  }
  std::string Firsts(char object, int request = 1) {
    ZEOListPtrZEOGeometry firsts;
    journal->FindFirsts(Get(object), firsts, request);
    return Name(firsts);
  }
  bool IsDeleted(char object) { return journal->IsDeleted(Get(object)); }

  ZEOGeometry* Get(char name) {
    // A letter gets its object at its first mention. Its case matters for the answers, since a
    // vertex made from an edge doesn't replace the edge, but another edge does.
    ZEOGeometry*& object = _objects[name];
    if (!object && std::isupper(name)) object = _factory->CreateEdge();
    if (!object) object = _factory->CreateVertex();
    return object;
  }

  ZEORef<ZEOKVXJournalList> journal;

 private:
  ZEOListPtrZEOGeometry GetAll(const std::string& names) {
    ZEOListPtrZEOGeometry objects;
    for (const char name : names) objects.Append(Get(name));
    return objects;
  }
  std::string Name(const ZEOListPtrZEOGeometry& objects) const {
    std::string names;
    // Keeps the order of the list, which several tests compare. An object that has no letter in
    // this story is left out.
    for (const ZEOGeometry* object : objects) {
      for (const auto& [name, known] : _objects) {
        if (known == object) names += name;
      }
    }
    return names;
  }

  support::Factory _factory;
  std::map<char, ZEOGeometry*> _objects;
};

}  // namespace

TEST(KernelConventions, Journal) {
  // Type 21 leaves its first objects in place, 22 changes them, and 23 to 26 use them up: one by
  // one, one into several, several into one, and with nothing left. Compacting joins items that
  // follow on each other. In "24 A>BC; 26 B>", one of two pieces is deleted, so a plain
  // replacement "23 A>C" remains. An intermediate object such as M in "25 AB>M; 24 M>CD"
  // disappears, and both results are led back to A and B. Of two infos, the later one stays.
  const struct {
    const char *before, *after;
  } cases[] = {
      {"23 A>B; 23 B>C", "23 A>C"},
      {"24 A>BC; 26 B>", "23 A>C"},
      {"23 A>B; 26 B>", "26 A>"},
      {"21 >P; 21 FP>E; 26 P>", "21 F>E"},
      {"21 >P; 21 FP>E; x P", "21 F>E"},
      {"21 >P; 26 P>", ""},
      {"21 F>R #2; 23 R>S", "21 F>S #2"},
      {"21 F>R #2; 23 R>S #3", "21 F>S #3"},
      {"21 F>R; 21 R>E", "21 F>R; 21 R>E"},
      {"21 F>R; 21 R>E; x R", "21 F>E"},
      {"21 >P; 23 P>E", "21 >E"},
      {"24 F>AB; 25 AB>F", "22 F>F"},
      {"24 F>AB; 25 AX>C", "23 F>B; 25 FX>C"},
      {"25 AB>M; 24 M>CD", "25 AB>C; 25 AB>D"},
      {"23 A>B; 23 A>C; 22 K>K; 21 G>E; 21 G>F", "24 A>BC; 22 K>K; 21 G>E; 21 G>F"},
      {"24 A>AB; 23 B>C", "22 A>A; 21 A>C"},
      {"22 A>A; 23 A>B", "23 A>B"},
      {"21 F>R; 26 R>", ""},
      {"26 >", ""},
      {"26 A>; 23 X>A", "26 A>; 23 X>A"},
      {"23 X>AB", "23 X>AB"},
  };
  for (const auto& [before, after] : cases) {
    Story whole(before);
    whole.journal->Tass();
    EXPECT_EQ(whole.Read(), after) << before;

    // The result is the same if all items but the first come from an inserted journal.
    Story parts;
    const std::string text = before;
    const std::size_t cut = text.find(';');
    // Both journals are written by the same story, so that a letter means the same object in each.
    // With a single item, `cut` is npos and the second journal stays empty.
    parts.Write(*parts.journal, text.substr(0, cut));
    auto* second = new ZEOKVXJournalList(nullptr);
    if (cut != std::string::npos) parts.Write(*second, text.substr(cut + 1));
    EXPECT_EQ(parts.journal->InsertJournal(second), 0);
    parts.journal->Tass();
    EXPECT_EQ(parts.Read(), after) << before;
  }
}

TEST(Journal, AnswersByRequest) {
  Story story("21 >N; 23 A>B; 22 K>K; 21 F>e; 26 D>; 24 S>TU; 26 TU>");
  // If no item leads on from an object, requests 0 and 2 answer with the object itself, and 1 and
  // 4 with nothing. In this table, 5 differs from 0 only for the firsts of N, which was made from
  // nothing: 5 gives N, 0 gives nothing. A deleted object has no lasts for any request.
  const struct {
    char object;
    const char* firsts[6];  // by request; there is no request 3
    const char* lasts[6];
  } cases[] = {
      {'X', {"X", "", "X", "", "", "X"}, {"X", "", "X", "", "", "X"}},  // in no item
      {'N', {"", "", "", "", "", "N"}, {"N", "", "N", "", "", "N"}},    // from nothing
      {'A', {"A", "", "A", "", "", "A"}, {"B", "B", "B", "", "B", "B"}},
      {'B', {"A", "A", "A", "", "A", "A"}, {"B", "", "B", "", "", "B"}},
      {'K', {"K", "K", "K", "", "K", "K"}, {"K", "K", "K", "", "K", "K"}},
      {'F', {"F", "", "F", "", "", "F"}, {"e", "e", "e", "", "e", "e"}},
      {'D', {"D", "", "D", "", "", "D"}, {"", "", "", "", "", ""}},
      {'S', {"S", "", "S", "", "", "S"}, {"", "", "", "", "", ""}},
  };
  for (const auto& [object, firsts, lasts] : cases) {
    for (const int request : {0, 1, 2, 4, 5}) {
      EXPECT_EQ(story.Firsts(object, request), firsts[request]) << object << request;
      EXPECT_EQ(story.Lasts(object, request), lasts[request]) << object << request;
    }
    // S counts as deleted because both pieces it was split into are deleted.
    EXPECT_EQ(story.IsDeleted(object), object == 'D' || object == 'S') << object;
  }
}

TEST(Journal, FollowsChainsToTheirEnds) {
  // In the first story, A splits into B and C. C becomes D; B is converted to E, which is merged
  // with X into F. The ends of A are therefore D and F, and B, C and E don't appear.
  const struct {
    const char* story;
    char object;
    const char *lasts, *firsts;
  } cases[] = {
      {"24 A>BC; 23 C>D; 21 B>E; 25 EX>F", 'A', "DF", ""},
      {"23 A>B; 21 B>v", 'A', "Bv", ""},  // a vertex on the edge doesn't replace it
      {"21 A>B; 21 B>C", 'A', "C", ""},   // a converted edge does
      {"23 A>B; 23 B>A", 'A', "A", "A"},  // its own image
      {"26 A>; 23 X>A", 'A', "", "X"},    // A is created again
      {"23 A>A; 21 PQ>A", 'A', "A", "PQ"},
      {"21 QP>A; 23 SA>B; 23 B>C", 'C', "", "SQP"},  // in the order of the items' lists
  };
  for (const auto& [text, object, lasts, firsts] : cases) {
    Story story(text);
    EXPECT_EQ(story.Lasts(object), lasts) << text;
    EXPECT_EQ(story.Firsts(object), firsts) << text;
  }
  EXPECT_FALSE(Story("26 A>; 23 X>A").IsDeleted('A'));
}

// Compacting a journal doesn't change its answers about objects that exist before or after it, and compacting it again
// changes nothing. Two operations on different objects may also be compacted one after the other.
TEST(Journal, CompactingKeepsAnswers) {
  // A fixed seed and plain remainders give the same stories in every run and with every standard
  // library.
  std::mt19937 random(1);
  const auto pick = [&](const std::string& names) { return names[random() % names.size()]; };
  for (int round = 0; round < 2000; ++round) {
    const std::string sources = "ABCDab";
    // `living` has the letters that exist at this point of the story. New objects take letters
    // from F on; eight items use at most 16 of them, so they stay capital letters and don't meet
    // those of the sources.
    std::string living = sources, text, results, firstOperation, untouched;
    char next = 'F';
    for (int k = 0; k < 8 && !living.empty(); ++k) {
      // In odd rounds, a second operation starts here. It may touch only sources that the first
      // one never mentioned, so what the first one left is set aside in `results` until the end.
      // If no such source exists, the story ends with the first operation.
      if (k == 4 && round % 2 > 0) {
        firstOperation = text;
        for (const char object : sources) {
          if (std::erase(living, object) > 0 && text.find(object) == std::string::npos) untouched += object;
        }
        results = std::exchange(living, untouched);
        if (living.empty()) break;
      }
      const int type = 21 + random() % 6;
      std::string firsts(1, pick(living)), lasts;
      // The second pick may be the same letter again, so items that name an object twice occur as
      // well.
      if (type == 21 || type >= 25) firsts += pick(living);
      if (type == 22) lasts = firsts;
      for (int n = type == 24 ? 2 : type == 22 || type == 26 ? 0 : 1; n > 0; --n) lasts += next++;
      // From type 23 on, the first objects are used up and can't be picked again. For example, "24
      // B>FG" turns the living ABCDab into ACDabFG.
      if (type >= 23) std::erase_if(living, [&](char c) { return firsts.find(c) != std::string::npos; });
      if (type != 22) living += lasts;
      text += std::to_string(type) + " " + firsts + ">" + lasts + ";";
    }
    living += results;
    Story story(text), pieces(firstOperation);
    pieces.journal->Tass();
    // The second operation is added to a journal that is already compact. In even rounds
    // `firstOperation` is empty, and the whole story is written here.
    pieces.Write(*pieces.journal, text.substr(firstOperation.size()));
    pieces.journal->Tass();
    const auto answer = [&](Story& story) {
      std::map<std::string, std::string> all;
      // Objects that exist neither before nor after the story are not asked about, since
      // compacting may drop them.
      for (const char object : sources + living) {
        for (const int request : {0, 1, 5}) {
          const std::string key = object + std::to_string(request);
          std::string lasts = story.Lasts(object, request);
          // The order of the lasts may change by compacting and is evened out here. The firsts are
          // compared in their order.
          std::sort(lasts.begin(), lasts.end());
          all[key + ">"] = lasts;
          if (living.find(object) != std::string::npos) all["<" + key] = story.Firsts(object, request);
        }
        all[std::string("-") + object] = story.IsDeleted(object) ? "deleted" : "";
      }
      return all;
    };
    const auto before = answer(story);
    const auto getEnds = [](std::map<std::string, std::string> all) {
      // Keys that begin with '-' have the answers about deletion. They are left out where the
      // journal compacted in two steps is compared, and included in the check of the story itself.
      std::erase_if(all, [](const auto& entry) { return entry.first[0] == '-'; });
      return all;
    };
    ASSERT_EQ(getEnds(answer(pieces)), getEnds(before)) << text << "\n" << pieces.Read();
    story.journal->Tass();
    const std::string compact = story.Read();
    ASSERT_EQ(answer(story), before) << text << "\n" << compact;
    story.journal->Tass();
    ASSERT_EQ(story.Read(), compact) << text;
  }
}

TEST(Journal, CompactingGoesBackWhereNewItemsGoOn) {
  // Compacting, adding items and compacting again must give the same as compacting everything at
  // once. In "22 A>A; 21 A>B; 25 AB>C", B itself comes from A, so A is the only origin of C; once
  // C is deleted, "26 A>" is all that remains.
  for (const auto& [first, second, after] : {std::tuple{"21 F>R; 21 R>E", "x R", "21 F>E"},
                                             {"23 A>B; 21 G>E", "23 B>C", "21 G>E; 23 A>C"},
                                             {"23 A>B", "23 A>P; 23 P>C", "24 A>BC"},
                                             {"21 A>B", "23 A>C; 26 C>", "21 A>B"},
                                             {"22 A>A; 21 A>B; 25 AB>C", "26 C>", "26 A>"},
                                             {"22 A>A; 21 A>B; 25 AB>C", "23 C>D", "21 A>D; 23 A>D"},
                                             {"26 A>; 23 X>B", "26 B>", "26 A>; 26 X>"}}) {
    Story story(first);
    story.journal->Tass();
    story.Write(*story.journal, second);
    story.journal->Tass();
    EXPECT_EQ(story.Read(), after) << first;
    Story whole(std::string(first) + ";" + second);
    whole.journal->Tass();
    EXPECT_EQ(whole.Read(), after) << first;
  }
}

TEST(Journal, InsertedJournals) {
  Story story("23 A>B");
  auto* inner = new ZEOKVXJournalList(nullptr);
  story.Write(*inner, "23 B>C");
  EXPECT_EQ(story.journal->InsertJournal(inner), 0);
  // A journal can't be inserted twice, nor into itself, and null is refused. These calls return 1
  // and leave the items as they are.
  EXPECT_EQ(story.journal->InsertJournal(inner), 1);
  EXPECT_EQ(story.journal->InsertJournal(story.journal.Get()), 1);
  EXPECT_EQ(story.journal->InsertJournal(nullptr), 1);
  EXPECT_EQ(story.Read(), "23 A>B; 23 B>C");
  ZEOListPtrZEOGeometry lasts;
  EXPECT_EQ(inner->FindLasts(story.Get('B'), lasts), 0);  // it can still be read
  EXPECT_THAT(lasts, ElementsAre(story.Get('C')));
  // Inserting a copy of the journal into itself is allowed, and it must add exactly the items that
  // were there before the call.
  EXPECT_EQ(story.journal->InsertCopy(*story.journal), 0);
  EXPECT_EQ(story.Read(), "23 A>B; 23 B>C; 23 A>B; 23 B>C");
}

TEST(Journal, EditingItems) {
  Story story("23 A>B; 24 C>DE; 26 FG>; 23 H>I");
  // Asked before the removal on purpose of comparison: an answer that the journal kept from here
  // would show up in the same question below.
  EXPECT_EQ(story.Lasts('C'), "DE");
  ZEOKVXJournal* second = story.journal->Next(story.journal->Next(nullptr));
  // RemoveItem returns the item before the removed one, or null if it was the first, so a loop can
  // go on with Next.
  EXPECT_EQ(story.journal->RemoveItem(second), story.journal->Next(nullptr));
  EXPECT_EQ(story.Lasts('C'), "");
  // Forgetting takes single objects out of their items. F is no longer known as deleted, while G
  // from the same item still is.
  story.journal->ForgetObjects({story.Get('F'), story.Get('A')});
  EXPECT_FALSE(story.IsDeleted('F'));
  EXPECT_TRUE(story.IsDeleted('G'));
  EXPECT_FALSE(story.journal->TrackObjectCreation(story.Get('B')));
  EXPECT_EQ(story.journal->RemoveItem(story.journal->Next(nullptr)), nullptr);
  EXPECT_EQ(story.Read(), "26 G>; 23 H>I");
}

// A journal still names and finds objects that were removed from their factory.
TEST(KernelConventions, RemovedObjectsInJournals) {
  support::Factory factory;
  ZEOBody* body = support::MakeBody(factory, support::MakeCube(1));
  const ZEOListPtrZEOCell faces = body->GetCells(2);
  ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
  journal->ReportDeletion(faces[1]);
  // Reading the tag before the removal gives the name that the dump must still print afterwards.
  const unsigned int tag = faces[1]->GetTag();
  EXPECT_EQ(factory->Remove(body), 0);

  ZEOUnicodeString text;
  ZEOKVXOutput out(text);
  journal->Dump(out);
  EXPECT_THAT(text.CStr(), HasSubstr("ZEOFace#" + std::to_string(tag)));
  EXPECT_TRUE(journal->IsDeleted(faces[1]));
  // The face went together with its body, so there is nothing left to remove.
  EXPECT_EQ(factory->Remove(faces[1]), 1);
}
