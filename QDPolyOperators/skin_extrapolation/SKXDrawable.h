#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOIKVXObject;

// What a host can display while a skin is extended, for developers.

// A colour; each part is from 0 to 15.
struct C3_t {
  int red = 15, green = 15, blue = 15;
};

inline constexpr C3_t STATICOLOR_red = {15, 0, 0};
inline constexpr C3_t STATICOLOR_blue = {0, 0, 15};
inline constexpr C3_t STATICOLOR_cyan = {0, 15, 15};
inline constexpr C3_t STATICOLOR_green = {0, 15, 0};
inline constexpr C3_t STATICOLOR_yellow = {15, 15, 0};
inline constexpr C3_t STATICOLOR_white = {15, 15, 15};
inline constexpr C3_t STATICOLOR_black = {0, 0, 0};

struct SKXArrowData {
  ZEOMathPoint _Pnt_ARD;  // start of the arrow
  ZEOMathDirection _Dir_ARD;
  double _Len_ARD = 0;  // 0 if only the direction matters
  C3_t _C3_ARD;
  ZEOUnicodeString _Nam_ARD;
  ZEOMathPoint anchor;  // position of the name, on the arrow
};

// A point with a text.
struct ANNBODPNT_DataXXX {
  ZEOMathPoint _Pnt_ANNBODPNT;
  ZEOUnicodeString _Nam_ANNBODPNT;
  C3_t _C3_ANNBODPNT;
};

// What is displayed; nothing by default.
struct SKXVisuSwitches {
  bool SeeFaceNormals = false;
  bool SeeVtxTangents = false;  // also the normals at the edges
  bool SeeVtxNormalsAll = false;
  bool SeeVtxPerpendsAll = false;
  bool SeeVtxPerpendsAve = false;  // directions in which the border's vertices move
  bool SeeWirIni = false;          // the border
  bool SeeOffIni = false;          // the copies of its edges
  bool SeeOffEnd = false;          // the new border
  bool SeeProfiles = false;        // from each vertex to its copy
  bool VisuTransitions = false;    // from each copy to the next one; red where the border would run backwards
  bool SeeOffsetDispersion = false;
  bool SeeFoldEdges = false;
};
inline constexpr SKXVisuSwitches SKXVisuDefaults = {
    .SeeVtxPerpendsAve = true, .SeeWirIni = true, .SeeOffIni = true, .SeeOffEnd = true, .SeeProfiles = true};

// Displays what an engine shows. A host derives its own adapter and installs a function that makes it. Each engine has
// its own adapter, and deletes it when it is destroyed itself.
//
//   SKXVisuAdapterXXX::Set_SKXVisuAdapterMaker([]() -> std::unique_ptr<SKXVisuAdapterXXX> {
//     return std::make_unique<MyAdapter>();
//   });
//
// The engine makes no objects for the display alone. All objects that it shows live at least as long as the adapter.
class ZEO_OPERATORS_API SKXVisuAdapterXXX {
 public:
  explicit SKXVisuAdapterXXX(const SKXVisuSwitches& switches = SKXVisuDefaults) : _Switches(switches) {}
  SKXVisuAdapterXXX(const SKXVisuAdapterXXX&) = delete;
  SKXVisuAdapterXXX& operator=(const SKXVisuAdapterXXX&) = delete;
  virtual ~SKXVisuAdapterXXX() = default;

  const SKXVisuSwitches& GetSwitches() const { return _Switches; }

  virtual void Create_Arrow_On_ArrowData(const SKXArrowData& arrow) = 0;
  virtual void Make_Annot(const ANNBODPNT_DataXXX& point) = 0;
  // `object` is a wire body or an edge. The cells of the border belong to the caller.
  virtual void Visu_Object(ZEOIKVXObject& object, const ZEOUnicodeString& name, const C3_t& color) = 0;

  // Applies to all engines that are made afterwards, on any thread. Null means no display.
  using Maker = std::unique_ptr<SKXVisuAdapterXXX> (*)();
  static void Set_SKXVisuAdapterMaker(Maker maker);
  // Never returns null.
  static std::unique_ptr<SKXVisuAdapterXXX> Make_SKXVisuAdapter();

 private:
  const SKXVisuSwitches _Switches;
};

// Displays nothing.
class SKXVisuAdapterNHV final : public SKXVisuAdapterXXX {
 public:
  SKXVisuAdapterNHV() : SKXVisuAdapterXXX(SKXVisuSwitches()) {}
  void Create_Arrow_On_ArrowData(const SKXArrowData&) override {}
  void Make_Annot(const ANNBODPNT_DataXXX&) override {}
  void Visu_Object(ZEOIKVXObject&, const ZEOUnicodeString&, const C3_t&) override {}
};
