// Sculpting: the options for the walls of what is cut out and filled in.

#include <algorithm>
#include <cstdio>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySculptingInputs.h"
#include "framework/ZEOQDPolyVariables.h"

using Ext = ZEOQDPolySculptingInputs;

// Fills the options for the walls from one of two sources: calls by the program, or the text of a
// variable. While the variable is set, both setters leave the options as they are, and this one
// tells so with S_FALSE. ReadFootprintVariable resets these options and then reads the text token
// by token. Either way each side ends up with up to two angles and their count, from which
// GetFootprintMode derives the mode of a side.
HRESULT Ext::EnableFootprintMinimization(const ZEOMathDirection& direction, const ZEORawColldouble& cuttingAngles,
                                         const ZEORawColldouble& fillingAngles, const double* minLength) {
  if (ZEOQDPolyVariables::SculptingMinimization) return S_FALSE;
  const ZEORawColldouble* const angles[] = {&cuttingAngles, &fillingAngles};
  // Checked before anything is stored, so a failure leaves the options untouched. The count later
  // serves as an index into a table of three entries.
  if (cuttingAngles.Size() > 2 || fillingAngles.Size() > 2) return E_FAIL;
  for (const Side side : {Cut, Fill}) {
    options.sides[side].angles = {angles[side]->Get(1), angles[side]->Get(2)};
    options.sides[side].nbAngles = angles[side]->Size();
  }
  // Mode 7 leaves the choice to GetFootprintMode: with one cutting angle and no filling angle, Cut
  // gets mode 2 and Fill mode 0.
  options.footprintMode = 7;
  options.footprintDirection = direction;
  options.footprintMinLength = minLength ? std::optional(*minLength) : std::nullopt;
  return S_OK;
}

void Ext::SetPrivateFootprintMinimization(const ZEOMathDirection& direction, int mode, double cuttingAngle,
                                          double fillingAngle, const double* minLength) {
  if (ZEOQDPolyVariables::SculptingMinimization) return;
  options.sides[Cut].angles = {cuttingAngle, 0.0};
  options.sides[Fill].angles = {fillingAngle, 0.0};
  // From mode 3 on, the second angle counts too, and it is the 0.0 set above.
  for (SideOptions& side : options.sides) side.nbAngles = mode < 3 ? 1 : 2;
  options.footprintMode = mode;
  options.footprintDirection = direction;
  options.footprintMinLength = minLength ? std::optional(*minLength) : std::nullopt;
}

// In mode 7, the number of angles determines the mode of each side.
int Ext::GetFootprintMode(Side side) const {
  constexpr int ModeOfAngles[] = {0, 2, 7};
  return options.footprintMode == 7 ? ModeOfAngles[options.sides[side].nbAngles] : options.footprintMode;
}

// ---------------------------------------------------------------------------------------------------------------------
// The variable, for example "7,angle=10,min_length=2,dir=-3"

namespace {

// The format has to match the type of the number, %d for int and %le for double. Text after the
// number is ignored, and without a number the variable keeps its value.
template <class Number>
bool Read(const ZEOUnicodeString& text, const char* format, Number& number) {
  return std::sscanf(text.CStr(), format, &number) == 1;
}

void ReadDirection(const ZEOUnicodeString& text, ZEOMathDirection& direction) {
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  constexpr const char* Axes[] = {"X", "Y", "Z"};
  constexpr ZEOMathDirection Directions[] = {ZEOMathI, ZEOMathJ, ZEOMathK};
  int value = 0;
  if (!Read(text, "%d", value)) {
    out << "dir value error\n";
  } else if (value == 0 || value < -3 || value > 3) {
    out << "unexpected dir value = " << value << "\n";
  } else {
    // For -3 the axis is 2, which gives the reverse of ZEOMathK.
    const int axis = std::abs(value) - 1;
    direction = value > 0 ? Directions[axis] : -Directions[axis];
    out << "dir requested : " << value << " means " << (value > 0 ? "+" : "-") << Axes[axis] << " axis\n";
  }
}

}  // namespace

void Ext::ReadFootprintAngle(const ZEOUnicodeString& text, bool isForCut, bool isForFill) {
  constexpr double Steepest = 87.5;
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  double angle = 0.0;
  if (!Read(text, "%le", angle)) {
    out << "angle value error\n";
    return;
  }
  out << "angle requested : " << angle << " degrees, "
      << (isForCut && isForFill ? "for cutting and filling"
          : isForCut            ? "for cutting only"
                                : "for filling only")
      << "\n";
  if (angle < 0.0) out << "angle value forced to NULL degrees\n";
  if (angle > Steepest) out << "angle value forced to 87.5 degrees\n";
  // Clamped only after the messages, which need the value as read: -5 becomes 0, and 90 becomes
  // 87.5.
  angle = std::clamp(angle, 0.0, Steepest);
  if (isForCut) options.sides[Cut].angles[0] = angle;
  if (isForFill) options.sides[Fill].angles[0] = angle;
}

void Ext::ReadFootprintVariable(const char* variable) {
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  options.footprintMode = 0;
  options.footprintDirection = ZEOMathK;
  options.footprintMinLength.reset();
  for (SideOptions& side : options.sides) side.angles = {}, side.nbAngles = 0;
  out << "SculptingMinimization : var == " << variable << "\n";
  ZEOUnicodeString text(variable);
  text.ToLower();
  text.Strip(' ');
  while (!text.IsEmpty()) {
    const int comma = text.SearchSubString(",");
    const ZEOUnicodeString token = comma < 0 ? text : text.SubString(0, comma);
    text = comma < 0 ? ZEOUnicodeString() : text.SubString(comma + 1);
    const int equals = token.SearchSubString("=");
    const ZEOUnicodeString key = equals < 0 ? token : token.SubString(0, equals);
    const ZEOUnicodeString value = equals < 0 ? ZEOUnicodeString() : token.SubString(equals + 1);
    double length = 0.0;
    if (key == "angle" || key == "cutting_angle" || key == "filling_angle") {
      // The key "angle" passes both tests and sets both sides. Later tokens win:
      // "angle=10,filling_angle=5" cuts with 10 and fills with 5, but in reverse order both get
      // 10.
      ReadFootprintAngle(value, key != "filling_angle", key != "cutting_angle");
    } else if (key == "dir") {
      ReadDirection(value, options.footprintDirection);
    } else if (key != "min_length") {
      // Any other key is read as the mode. If it isn't a number, the former mode stays.
      Read(key, "%d", options.footprintMode);
      out << "Mode requested : " << options.footprintMode << "\n";
    } else if (Read(value, "%le", length)) {
      options.footprintMinLength = length;
      out << "min_length requested : " << length << " mm \n";
    }
  }
  // Done after the loop, since the mode may follow the angles in the text. "7,angle=10" gives both
  // sides the angles 10 and 10 and a count of 2.
  for (SideOptions& side : options.sides) {
    if (options.footprintMode >= 7) side.angles[1] = side.angles[0];
    if (options.footprintMode > 0) side.nbAngles = options.footprintMode < 3 ? 1 : 2;
  }
}
