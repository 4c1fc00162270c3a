/*
 * Turns the debugging variables into settings when constructed, writes them to the output, and
 * then serves traces and body captures according to them. Captured bodies gather in a list that is
 * shared between Capture and Finish, and Finish saves them together. Later changes to the
 * variables don't reach the settings copied here.
 */
#include "ZEOQDPolySilhouetteDebug.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <sstream>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

using Variables = ZEOQDPolyVariables;

// A null text counts as empty. Empty words are dropped, so repeated separators make no difference.
std::vector<std::string> Split(const char* text, char separator) {
  std::vector<std::string> words;
  std::istringstream stream(text ? text : "");
  for (std::string word; std::getline(stream, word, separator);) {
    if (!word.empty()) words.push_back(word);
  }
  return words;
}

// Numbers are separated by spaces, unlike keywords, which are separated by commas. A word that
// doesn't start with a number becomes 0.
std::vector<int> ReadNumbers(const char* text) {
  std::vector<int> numbers;
  for (const std::string& word : Split(text, ' ')) numbers.push_back(std::atoi(word.c_str()));
  return numbers;
}

// The text is compared in upper case, so the keyword has to be passed in upper case. For example,
// "sil,jou" switches on SIL and JOU but not FP3, while "all" matches whichever keyword is asked
// for.
bool HasKeyword(const char* text, const char* keyword) {
  for (std::string word : Split(text, ',')) {
    // toupper is undefined for negative values other than EOF, which a plain char can hold, hence
    // the cast to unsigned char.
    for (char& character : word) character = static_cast<char>(std::toupper(static_cast<unsigned char>(character)));
    if (word == keyword || word == "ALL") return true;
  }
  return false;
}

// Leaves the value as it was if the text is null or the number is out of range, so the member's
// default survives. With 6 as the highest number, "7" is ignored. Text that isn't a number reads
// as 0 and is accepted.
void ReadNumber(const char* text, int highest, int& value) {
  const int number = text ? std::atoi(text) : -1;
  if (number >= 0 && number <= highest) value = number;
}

}  // namespace

ZEOQDPolySilhouetteDebug::ZEOQDPolySilhouetteDebug()
    : _traceSIL(HasKeyword(Variables::traceSIL, "SIL")),
      _traceJOU(HasKeyword(Variables::traceSIL, "JOU")),
      _traceFP3SIL(HasKeyword(Variables::traceSIL, "FP3")),
      _keepbodySIL(Variables::keepbodySIL == 1),
      _savebodySIL(Variables::savebodySIL == 1),
      _savebodyAllBodies(Variables::savebodyAllBodies == 1),
      _saveFP3SIL(Variables::saveFP3SIL == 1),
      _tagcheckSIL(ReadNumbers(Variables::tagcheckSIL)),
      _forceFP3KOSIL(ReadNumbers(Variables::forceFP3KOSIL)),
      _forcesAll(HasKeyword(Variables::forceFP3KOSIL, "ALL")) {
  ReadNumber(Variables::SuperfaceLevel, 6, _SuperfaceLevel);
  ReadNumber(Variables::PolyProjectionBOMode, 2, _PolyProjectionBOMode);
  // Unlike the numbers above, the factor has no range check: a text that is set replaces the
  // default.
  if (Variables::FactorBOMode) _FactorBOMode = std::atof(Variables::FactorBOMode);
  _ParallelRayCastingSIL = Variables::ParallelRayCastingSIL != 0;

  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out << "\nValuate_Settings : _traceSIL " << int(_traceSIL) << "\nValuate_Settings : _traceJOU " << int(_traceJOU)
      << "\nValuate_Settings : _traceFP3SIL " << int(_traceFP3SIL) << "\nValuate_Settings : _tagcheckSIL "
      << Variables::tagcheckSIL << "\nValuate_Settings : _keepbodySIL " << int(_keepbodySIL)
      << "\nValuate_Settings : _savebodySIL " << int(_savebodySIL) << "\nValuate_Settings : _savebodyAllBodies "
      << int(_savebodyAllBodies) << "\nValuate_Settings : _saveFP3SIL " << int(_saveFP3SIL)
      << "\nValuate_Settings : _forceFP3KOSIL " << Variables::forceFP3KOSIL
      << "\nValuate_Settings : _ParallelRayCastingSIL " << _ParallelRayCastingSIL
      << "\nValuate_Settings : _PolyProjectionBOMode " << _PolyProjectionBOMode << "\nValuate_Settings : _FactorBOMode "
      << _FactorBOMode << "\n";
}

bool ZEOQDPolySilhouetteDebug::IsCenterForbidden(int face) const {
  return _forcesAll || std::ranges::find(_forceFP3KOSIL, face) != _forceFP3KOSIL.end();
}

// Written regardless of the trace settings, as is the output of TraceError.
void ZEOQDPolySilhouetteDebug::TraceFailedStep(const char* step) {
  ZEOKVXOutput::GetOut() << "ZEOQDPolySilhouetteTopExt : _SIL_ERROR_ : silerrorstr : hret " << step << "\n";
}

void ZEOQDPolySilhouetteDebug::TraceError(const char* label) {
  ZEOKVXOutput::GetOut() << "ZEOQDPolySilhouetteTopExt : _SET_ERROR_ : setsilerror : " << label << " : hret : "
                         << "E_FAIL\n";
}

// A null journal gets a line of its own, so that it can be told from an empty one.
void ZEOQDPolySilhouetteDebug::TraceJournal(const ZEOKVXJournalList* journal) const {
  if (!_traceJOU) return;
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  if (!journal) {
    out << " : NULL_JOURNAL\n";
    return;
  }
  out << " DumpJournal {\n";
  journal->Dump(out);
  out << " DumpJournal }\n";
}

void ZEOQDPolySilhouetteDebug::TraceTags(const ZEOGeoFactory& factory) const {
  for (const int tag : _tagcheckSIL) {
    const ZEOIKVXObject* object = factory.GetObjectFromTag(static_cast<unsigned int>(tag));
    ZEOKVXOutput::GetOut() << "tagcheckSIL " << tag << " : " << ZEOQDPolyNameAndTag{object} << "\n";
  }
}

void ZEOQDPolySilhouetteDebug::Capture(ZEOBody* body, const char* name) {
  if (!SavesBodies() || !body) return;
  ZEOBodyPutName(body, name);
  constexpr int NbColors = 16;
  // The color follows from the number of bodies captured before: the first gets 0, 0, 15, the
  // second 5, 2, 10 and the third 10, 5, 5. The remainders keep the components between 0 and 15,
  // and since 5 and 16 have no common factor, the first component repeats after 16 bodies.
  const int color = 5 * _bodies.Size();
  ZEOKVXDebug::PutColor(body, color % NbColors, (color / 2) % NbColors, NbColors - 1 - color % NbColors);
  _bodies.Append(body);
  // The body is in the list by now, so Finish saves it even if no file of its own is written here.
  if (!_savebodySIL) return;
  const ZEOUnicodeString file = ZEOUnicodeString("_PolySilhouette_") + name;
  if (ZEOCX_NKVX* debug = ZEOCX_NKVX::GetDebug(file, {}, 0)) debug->SaveObjects({body}, {}, nullptr, 0);
}

// The bodies have to exist until this call, which hands them over once more. Emptying the list
// keeps a second call from saving them again.
void ZEOQDPolySilhouetteDebug::Finish() {
  ZEOCX_NKVX* debug = _bodies.Size() > 0 ? ZEOCX_NKVX::GetDebug("PolySilhouette", {}, 0) : nullptr;
  if (debug) debug->SaveObjects(ZEOListPtrZEOIKVXObject(_bodies), {}, nullptr, 0);
  _bodies.RemoveAll();
  _keepbodySIL = false;
}
