/*
 * Measures the volume, wet area, length, centre and inertia of a body, face or edge on a
 * polyhedral image of it. A getter asks the extension for a property; if no successful run has
 * supplied it yet, the operator runs, builds the image if needed and measures what suits the
 * object's dimension, so that later getters read stored values. The image and its wet faces stay
 * until `Clear`, while the properties are reset at each run. One field description serves for
 * writing a record and for loading it, and a replay compares its results with the scaled
 * reference.
 */
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyArea.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyLength.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyVolume.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"

class ZEOPolyBody;

// Holds the inputs, the image and the results of one operator. The dimension is derived once, at
// construction, and the image is reused by later runs, so a change of the object isn't noticed by
// itself.
class ZEOQDPolyMassProperties3DGeoExt : public ZEOQDPolyOperGeoExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyMassProperties3DGeoExt, "PolyMassProperties3D")

  using Query = ZEOQDPolyMassProperties3DGeoOper::Query;

  // The contents of a record, for writing and for loading.
  struct Inputs {
    ZEOTopology* object = nullptr;  // body, face or edge
    unsigned char query = Query::Compute_All;
    ZEOTopData topData;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };
  struct Properties {
    double volume = 0;
    ZEOMathPoint centreOfInertia;
    ZEOMath3x3Matrix inertia;
    double area = 0;
    ZEOMathPoint centreOfGravity;  // of the area or the length
    double length = 0;
    ZEOMathPoint start, middle, end;
  };

  ZEOQDPolyMassProperties3DGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                                  ZEOTopology& object);

  // The query doesn't narrow a run, which measures all that the dimension allows. It goes into the
  // record and the dump.
  void SetQuery(unsigned char query) { _Inputs.query = query; }
  // Runs the operator unless the property is known already.
  const Properties& GetProperties(Query property);
  ZEOMathPoint GetCenterOfGravity();

  int RunOperator() override;
  void Clear() override;

  using ZEOQDPolyOperGeoExt::DumpExt;
  // This would hide the base's overload with a header flag, which the using declaration keeps
  // visible because the definition calls it.
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperGeoExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;

  void DescribeRecord(ZEOQDPolyRecord& record) override { _Inputs.DescribeRecord(record); }
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 protected:
  ~ZEOQDPolyMassProperties3DGeoExt() override;

 private:
  HRESULT MakeImage();
  void MeasureVolume();
  void MeasureArea();
  void MeasureLength();

  Inputs _Inputs;
  const int _Dimension;  // what is measured: 3 volume, 2 area, 1 length, 0 nothing

  // Created by the first run.
  bool _HasImage = false;
  // Stays null after a run on an empty body, although `_HasImage` is true then.
  ZEORef<ZEOPolyBody> _Image;
  std::vector<const ZEOPolyFace*> _WetFaces;  // of the image

  unsigned char _Computed = 0;  // sum of queries
  Properties _Properties;
};

using Oper = ZEOQDPolyMassProperties3DGeoOper;

namespace {

// Returns the dimension in which the object is measured. It is that of its highest domain: loose parts beside a solid
// have no volume, and a wire beside a sheet has no area.
int GetDimension(const ZEOTopology& object) {
  // A face or an edge isn't a body and gives its own dimension.
  const auto* body = ZEOKVXCast<ZEOBody>(&object);
  if (!body) return object.GetDimension();
  const ZEOListPtrZEODomain domains = body->GetDomains();
  if (domains.Size() == 0) return 3;
  int highest = 0;
  // A body with a solid (3) and a loose sheet (2) gives 3. The sheet then adds nothing to the area
  // either, since the wet faces are taken from the shells of volumes.
  for (const ZEODomain* domain : domains) highest = std::max<int>(highest, domain->GetDimension());
  return highest;
}

// Calls `visit(face, isOuter)` for the faces of the shells that bound a volume. A wall between two
// volumes is visited once from each of them. Shells located inside a volume, and domains that
// aren't shells, are left out.
template <class Visit>
void ForEachSkinFace(const ZEOBody& solids, Visit&& visit) {
  for (const ZEOCell* volume : solids.GetCells(3)) {
    for (const auto& [shell, location] : volume->GetLocatedDomains()) {
      if (shell->GetDimension() != 2 || location == ZEOLocationInside) continue;
      for (ZEOCell* face : shell->GetOrientedCells()) visit(*face, location == ZEOLocationOuter);
    }
  }
}

// Returns the faces on the outside of solids, without walls that have matter on both sides. Without solids, returns all
// faces.
ZEOListPtrZEOCell GetWetFaces(const ZEOBody& body) {
  if (body.GetCells(3).Size() == 0) return body.GetCells(2);
  // Two boxes that share one wall have 11 faces. The wall is counted twice and the other 10 once,
  // so that these 10 are returned. Counting needs a pass of its own, because the second side of a
  // wall may come up long after the first.
  ZEOObjectNumbers nbSides;
  ForEachSkinFace(body, [&](const ZEOCell& face, bool) { ++nbSides[face]; });
  ZEOListPtrZEOCell faces;
  ForEachSkinFace(body, [&](ZEOCell& face, bool isOuter) {
    // A count of 1 also means that the face is visited just once, so it can't enter the list
    // twice. Faces of shells other than the outer one are counted but not returned.
    if (isOuter && nbSides[face] == 1) faces.Append(&face);
  });
  return faces;
}

}  // namespace

ZEOQDPolyMassProperties3DGeoExt::ZEOQDPolyMassProperties3DGeoExt(ZEOGeoPolyFactory& factory,
                                                                 ZEOSoftwareConfiguration& configuration,
                                                                 ZEOTopology& object)
    : ZEOQDPolyOperGeoExt(factory, configuration), _Dimension(::GetDimension(object)) {
  _Inputs.object = &object;
  _Inputs.topData = ZEOTopData(&configuration);
}

ZEOQDPolyMassProperties3DGeoExt::~ZEOQDPolyMassProperties3DGeoExt() = default;

// Forgets the image together with the face pointers into it, so that the next run converts the
// object again. The object and its dimension stay.
void ZEOQDPolyMassProperties3DGeoExt::Clear() {
  _HasImage = false;
  _Image.Reset();
  _WetFaces.clear();
  _Computed = 0;
  _Properties = Properties();
  _Inputs.query = Oper::Compute_All;
}

const ZEOQDPolyMassProperties3DGeoExt::Properties& ZEOQDPolyMassProperties3DGeoExt::GetProperties(Query property) {
  // A successful run sets the bits of all queries, so one run serves all getters. After a failed
  // run no bit is set: the caller gets zeros, and the next getter tries again.
  if (!(_Computed & property)) {
    // The query is set just for the run, so that a record made during it names the property that
    // was asked for.
    _Inputs.query = static_cast<unsigned char>(property);
    if (ZEOKVXOperator* owner = GetOperator()) owner->Run();
    _Inputs.query = Oper::Compute_All;
  }
  return _Properties;
}

// For a solid, the centre of its matter is returned. `centreOfGravity` then holds the centre of
// its wet faces, which differs from it, for example, if the solid is a cone.
ZEOMathPoint ZEOQDPolyMassProperties3DGeoExt::GetCenterOfGravity() {
  const Properties& properties = GetProperties(Oper::Compute_Cog);
  return _Dimension == 3 ? properties.centreOfInertia : properties.centreOfGravity;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyMassProperties3DGeoExt::RunOperator() {
  // Old values are dropped before anything can fail, so a failed run can't pass them off as
  // current.
  _Computed = 0;
  _Properties = Properties();
  // Only negative codes are failures. An empty body gives another code and no image; it counts as
  // converted, and its measures stay 0.
  if (!_HasImage && MakeImage() < 0) return 1;
  _HasImage = true;
  // A solid gets a volume and an area, a sheet only an area and a wire only a length. With
  // dimension 0 nothing is measured.
  if (_Dimension == 3) MeasureVolume();
  if (_Dimension >= 2) MeasureArea();
  if (_Dimension == 1) MeasureLength();
  // Properties that don't apply to the dimension are marked too. Their value is 0, and asking for
  // them, such as for the volume of a sheet, doesn't start another run.
  _Computed = Oper::Compute_All;
  return 0;
}

// Makes no image of an empty body.
HRESULT ZEOQDPolyMassProperties3DGeoExt::MakeImage() {
  _WetFaces.clear();
  // Declared before the adapter and therefore destroyed after it, because the adapter works on
  // this body.
  std::optional<ZEOQDPolyTemporaryBody> alone;
  auto* body = ZEOKVXCast<ZEOBody>(_Inputs.object);
  // The adapter converts bodies, so a single face or edge is put into a temporary body of its own.
  if (auto* cell = ZEOKVXCast<ZEOCell>(_Inputs.object)) {
    body = alone.emplace(ZEOListPtrZEOCell{cell}, nullptr, _Configuration.Get()).Get();
  }
  const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(body, _Configuration.Get()));
  if (!adapter) return E_FAIL;
  adapter->EnablePolyVolumeMode();  // otherwise loose sheets would count as skins of solids
  const HRESULT code = adapter->Run(_Image.Out(), 0);
  // The face list stays empty here, which is what `MeasureArea` relies on when there is no image.
  if (code != S_OK) return code;
  // The images of the faces must be fetched while the adapter exists, as it alone knows which
  // polyhedral face belongs to which original. They are parts of `_Image`, which has to be kept as
  // long as they are used.
  for (ZEOCell* face : GetWetFaces(*body)) _WetFaces.push_back(adapter->GetImage(static_cast<ZEOFace&>(*face)));
  return S_OK;
}

void ZEOQDPolyMassProperties3DGeoExt::MeasureVolume() {
  // There is no image of an empty body, and the properties keep the zeros set by the run.
  if (!_Image) return;
  ZEOPolyBodyVolume calculator(1);
  calculator.ComputeBodyVolumeAndInertia(*_Image, _Properties.centreOfInertia, _Properties.volume,
                                         _PolyFactory.GetTolerance());
  // The calculator may have no matrix to give. The inertia then keeps its initial value.
  if (const ZEOMath3x3Matrix* inertia = calculator.GetInertiaMatrix()) _Properties.inertia = *inertia;
}

void ZEOQDPolyMassProperties3DGeoExt::MeasureArea() {
  // Needs no check of the image: without one the list is empty. For a solid the list leaves out
  // walls between volumes, so this isn't the area of all faces of the image.
  ZEOPolyBodyArea().ComputeFacesArea(_WetFaces, _Properties.centreOfGravity, _Properties.area);
}

void ZEOQDPolyMassProperties3DGeoExt::MeasureLength() {
  if (!_Image) return;
  ZEOPolyBodyLength().ComputeEdgesLength(*_Image, _Properties.length, _Properties.start, _Properties.end,
                                         _Properties.middle, _Properties.centreOfGravity);
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

namespace {

constexpr const char* DumpLine = "# -----------------------------\n";

// Ties the type character in a record to the label of the object's field and to the title in a
// dump. A new kind of object needs an entry here and a case in `GetType`.
struct Kind {
  unsigned char type;
  const char* label;  // of the field in the record
  const char* title;
};
constexpr Kind Kinds[] = {
    {'B', "_Body", "  * Body  = "}, {'F', "_Face", "  * Face  = "}, {'E', "_Edge", "  * Edge  = "}};

// Returns null for another type.
const Kind* FindKind(unsigned char type) {
  for (const Kind& kind : Kinds) {
    if (kind.type == type) return &kind;
  }
  return nullptr;
}
// 'N' has no entry in `Kinds`, so `FindKind` returns null for it and a record of such an object is
// refused.
unsigned char GetType(const ZEOTopology* object) {
  return ZEOKVXCast<ZEOBody>(object)   ? 'B'
         : ZEOKVXCast<ZEOFace>(object) ? 'F'
         : ZEOKVXCast<ZEOEdge>(object) ? 'E'
                                       : 'N';
}

}  // namespace

void ZEOQDPolyMassProperties3DGeoExt::DumpExt(ZEOKVXOutput& out) {
  out << DumpLine << "#     ZEOQDPolyMassProperties3DGeoExt      \n" << DumpLine << "\n";
  // Calls the base's overload; 0 suppresses its header, as one has just been printed.
  DumpExt(out, 0);
  out << FindKind(GetType(_Inputs.object))->title << ZEOQDPolyNameAndTag{_Inputs.object} << "\n";
  out << " _dimension = " << _Dimension << "\n";
  constexpr const char* Queries[] = {"Compute_Volume", "Compute_Area", "Compute_Length", "Compute_Cog",
                                     "Compute_Inertia"};
  // Bit n of the query must stand for `Queries[n]`. A query of 3, for example, has bits 0 and 1
  // and prints Compute_Volume and Compute_Area.
  for (int bit = 0; bit < 5; ++bit) {
    if (_Inputs.query >> bit & 1) out << " _Query has " << Queries[bit] << "\n";
  }
}

void ZEOQDPolyMassProperties3DGeoExt::DumpOutputExt(ZEOKVXOutput& out) {
  out << DumpLine << "#     ZEOQDPolyMassProperties3DGeoExt     output \n" << DumpLine << "\n\n";
  // Prints what the last run stored and doesn't start one. Without a successful run, only the
  // header appears.
  const Properties& properties = _Properties;
  if (_Computed & Oper::Compute_Volume) out << "computed VOLUME = " << properties.volume << "\n";
  if (_Computed & Oper::Compute_Area) out << "computed AREA = " << properties.area << "\n";
  if (_Computed & Oper::Compute_Length) out << "computed LENGTH = " << properties.length << "\n";
  if (_Computed & Oper::Compute_Cog) out << "computed Center of GRAVTY = " << properties.centreOfGravity << "\n";
  if (_Computed & Oper::Compute_Inertia) {
    out << "computed Center of INERTIA = " << properties.centreOfInertia << "\ncomputed Matrix of INERTIA =  [ [ ";
    for (int row = 0; row < 3; ++row) {
      for (int column = 0; column < 3; ++column) {
        // Separates coefficients by commas and rows by semicolons, as in [ [ a, b, c ]; [ d, e, f
        // ]; [ g, h, i ] ].
        out << properties.inertia.GetCoef(row, column) << (column < 2 ? ", " : row < 2 ? " ]; [ " : " ] ]\n");
      }
    }
  }
  out << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// Records

void ZEOQDPolyMassProperties3DGeoExt::Inputs::DescribeRecord(ZEOQDPolyRecord& record) {
  // When writing, this is the type of the present object. When loading, the record replaces it by
  // the stored one, which then selects the label under which the object is read. The order of the
  // fields is the format of the record.
  unsigned char type = GetType(object);
  record.UnsignedChar("Type", type);
  // An unreadable type must not be looked up or reported as unknown.
  if (!record.IsSound()) return;
  const Kind* kind = FindKind(type);
  if (!kind) {
    ZEOKVXOutput::GetOut() << "Error: Unknown object type '" << static_cast<char>(type) << "'.\n";
    return record.Require(false);
  }
  record.Object(kind->label, object);
  // When loading, this refuses an object that isn't of the announced type, such as a face under
  // 'B'. When writing, it holds by construction.
  record.Require(GetType(object) == type);
  record.UnsignedChar("_Query", query);
  record.TopData(topData);
}

namespace {

// Visits the reference outputs. The stream contains `computed` before them.
template <class Outputs, class Number, class Point, class Matrix>
void DescribeOutputs(Outputs& properties, unsigned char computed, Number&& number, Point&& point, Matrix&& matrix) {
  // Writing and reading both pass through here, so their order and conditions can't drift apart. A
  // value is present only if its bit in `computed` is set. The last argument of `number` is the
  // power of the length unit, by which a reader scales the value.
  if (computed & Oper::Compute_Volume) number("_Volume", properties.volume, 3);
  if (computed & Oper::Compute_Inertia) {
    point("_CenterOfInertia", properties.centreOfInertia);
    matrix("_MatrixOfInertia", properties.inertia);
  }
  if (computed & Oper::Compute_Area) number("_Area", properties.area, 2);
  if (computed & Oper::Compute_Cog) point("_CenterOfGravity", properties.centreOfGravity);
  if (computed & Oper::Compute_Length) {
    number("_Length", properties.length, 1);
    point("_Sta", properties.start);
    point("_Mid", properties.middle);
    point("_End", properties.end);
  }
}
// The values that a replay has to reproduce, in the order of the report.
using Properties = ZEOQDPolyMassProperties3DGeoExt::Properties;
// Gives each coefficient a plain function, so that it fits into the table of checks.
template <int ROW, int COLUMN>
double GetInertia(const Properties& p) {
  return p.inertia.GetCoef(ROW, COLUMN);
}
// Of the matrix, the diagonal and the three coefficients above it are compared. An inertia matrix
// is symmetric, so the other three would repeat them. Here `GetInertia<0, 1>` is row 0 of column
// 1, hence the X of the second column.
constexpr struct {
  const char* name;
  Oper::Query query;
  double (*get)(const Properties&);
} Checks[] = {
    {"Area", Oper::Compute_Area, [](const Properties& p) { return p.area; }},
    {"Volume", Oper::Compute_Volume, [](const Properties& p) { return p.volume; }},
    {"CenterOfGravity.GetX()", Oper::Compute_Cog, [](const Properties& p) { return p.centreOfGravity.GetX(); }},
    {"CenterOfGravity.GetY()", Oper::Compute_Cog, [](const Properties& p) { return p.centreOfGravity.GetY(); }},
    {"CenterOfGravity.GetZ()", Oper::Compute_Cog, [](const Properties& p) { return p.centreOfGravity.GetZ(); }},
    {"MatrixOfInertia.GetFirstColumn().GetX()", Oper::Compute_Inertia, GetInertia<0, 0>},
    {"MatrixOfInertia.GetSecondColumn().GetY()", Oper::Compute_Inertia, GetInertia<1, 1>},
    {"MatrixOfInertia.GetThirdColumn().GetZ()", Oper::Compute_Inertia, GetInertia<2, 2>},
    {"MatrixOfInertia.GetSecondColumn().GetX()", Oper::Compute_Inertia, GetInertia<0, 1>},
    {"MatrixOfInertia.GetThirdColumn().GetX()", Oper::Compute_Inertia, GetInertia<0, 2>},
    {"MatrixOfInertia.GetThirdColumn().GetY()", Oper::Compute_Inertia, GetInertia<1, 2>},
    {"Length", Oper::Compute_Length, [](const Properties& p) { return p.length; }},
};
constexpr const char* ComputedLabel = "Compute_Volume, Compute_Inertia, Compute_Area, Compute_Cog, Compute_Length";

}  // namespace

void ZEOQDPolyMassProperties3DGeoExt::WriteOutputExt(ZEOKVXStream& stream) {
  ZEOQDPolyOperGeoExt::WriteOutputExt(stream);
  // The bits come first, because a reader needs them to know which values follow.
  stream.WriteUnsignedChar(ComputedLabel, _Computed);
  DescribeOutputs(
      _Properties, _Computed, [&](const char* label, double value, int) { stream.WriteDouble(label, value); },
      [&](const char* label, const ZEOMathPoint& value) { stream.WritePoint(label, value); },
      [&](const char* label, const ZEOMath3x3Matrix& value) { stream.WriteMatrix(label, value); });
}

unsigned char ZEOQDPolyMassProperties3DGeoExt::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int) {
  constexpr const char* Frame = "#####################################################\n";
  report << Frame << "#  ZEOQDPolyMassProperties3DGeoExt::ValidateOutput  #\n" << Frame;
  // The replayed object may have been scaled, whereas the reference holds the values before
  // scaling. Without a manager nothing is scaled.
  const double scale = GetKVXTQBScaleManager() ? GetKVXTQBScaleManager()->GetScaleRatio() : 1;
  unsigned char computed = 0;
  Properties expected;
  reference.ReadUnsignedChar(ComputedLabel, computed);
  DescribeOutputs(
      expected, computed,
      [&](const char* label, double& value, int power) {
        reference.ReadDouble(label, value);
        // With a ratio of 10, a volume of 2 becomes 2000, an area of 2 becomes 200 and a length of
        // 2 becomes 20.
        value *= std::pow(scale, power);
      },
      [&](const char* label, ZEOMathPoint& value) {
        reference.ReadPoint(label, value);
        value = scale * value;
      },
      [&](const char* label, ZEOMath3x3Matrix& value) {
        reference.ReadMatrix(label, value);
        // Inertia sums squared distances over a volume, which gives the fifth power. With a ratio
        // of 10, a coefficient of 2 becomes 200000.
        value = value * std::pow(scale, 5);
      });

  // The permitted difference is absolute near zero and relative for large values. With a
  // resolution of 0.001, it is 0.001 for a wanted 0 and 1 for a wanted 999. The comparison below
  // is negated so that NaN counts as a mismatch.
  const double resolution = _PolyFactory.GetTolerance().GetResolution();
  // Enough digits to show small differences. The caller's precision is put back at the end.
  const int precision = report.SetPrecision(18);
  unsigned char isSame = 1;
  for (const auto& [name, query, get] : Checks) {
    // The reference decides what is compared. A value that only this run has computed isn't an
    // error.
    if (!(computed & query)) continue;
    const double value = get(_Properties), wanted = get(expected);
    // This is also how a failed run shows, since it leaves no bit set.
    if (!(_Computed & query)) {
      report << name << " value should have been computed.\n";
      isSame = 0;
    } else if (!(std::abs(value - wanted) <= resolution * (std::abs(wanted) + 1))) {
      report << name << " values do not match.\n  Reference: " << wanted << "\n  Value:     " << value << "\n";
      isSame = 0;
    }
  }
  report.SetPrecision(precision);
  if (isSame) report << "ZEOQDPolyMassProperties3DGeoExt::ValidateOutputExt nb_values_mismatch " << 0 << "\n";
  return isSame;
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyMassProperties3DGeoOper)

void ZEOQDPolyMassProperties3DGeoOper::SetQuery(unsigned char query) { GetExtension().SetQuery(query); }

double ZEOQDPolyMassProperties3DGeoOper::GetVolume() const {
  // The getters are const but may start a run through the extension, so the first call can be slow
  // and can change the extension's state.
  return GetExtension().GetProperties(Compute_Volume).volume;
}
double ZEOQDPolyMassProperties3DGeoOper::GetWetArea() const { return GetExtension().GetProperties(Compute_Area).area; }
double ZEOQDPolyMassProperties3DGeoOper::GetLength() const {
  return GetExtension().GetProperties(Compute_Length).length;
}
ZEOMathPoint ZEOQDPolyMassProperties3DGeoOper::GetCenterOfGravity() const {
  return GetExtension().GetCenterOfGravity();
}
ZEOMath3x3Matrix ZEOQDPolyMassProperties3DGeoOper::GetInertiaMatrix() const {
  return GetExtension().GetProperties(Compute_Inertia).inertia;
}

// No estimate of the error exists. `available` is 0 to say so, and the returned 0 must not be read
// as an exact result.
double ZEOQDPolyMassProperties3DGeoOper::GetVolumeRelativeError(unsigned char& available) const {
  available = 0;
  return 0;
}
double ZEOQDPolyMassProperties3DGeoOper::GetWetAreaRelativeError(unsigned char& available) const {
  available = 0;
  return 0;
}
void ZEOQDPolyMassProperties3DGeoOper::GetCenterOfGravityRelativeError(unsigned char& available, double* const,
                                                                       double* const) const {
  // The arrays for the errors are left untouched.
  available = 0;
}

namespace {

ZEOQDPolyMassProperties3DGeoOper* Create(ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration,
                                         ZEOTopology* object) {
  // Measuring needs a polyhedral object. For another one the creation functions return null, which
  // their callers have to check.
  if (!ZEOQDPolyArePolyhedral(object)) return nullptr;
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyMassProperties3DGeoOper>(factory, configuration, *object);
}

}  // namespace

// The three overloads admit the same kinds of object that a record can name: body, edge and face.
ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(ZEOGeoFactory* factory,
                                                                       ZEOSoftwareConfiguration* configuration,
                                                                       ZEOBody* body) {
  return Create(factory, configuration, body);
}
ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(ZEOGeoFactory* factory,
                                                                       ZEOSoftwareConfiguration* configuration,
                                                                       ZEOEdge* edge) {
  return Create(factory, configuration, edge);
}
ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(ZEOGeoFactory* factory,
                                                                       ZEOSoftwareConfiguration* configuration,
                                                                       ZEOFace* face) {
  return Create(factory, configuration, face);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyMassProperties3D(ZEOKVXStream& stream, short level,
                                                                         short version) {
  ZEOQDPolyGeoLoader loader(stream, level, version, 3);
  ZEOQDPolyMassProperties3DGeoExt::Inputs inputs;
  // The fields are read through the same description that wrote them. A record that doesn't
  // satisfy it gives no operator.
  if (!loader.ReadFields(inputs)) return nullptr;
  // The operator works on the scaled object, which is why `ValidateOutputExt` scales the reference
  // values.
  ZEOTopology* object = loader.GetScaled(inputs.object);
  ZEOQDPolyMassProperties3DGeoOper* created =
      Create(loader.GetFactory(), inputs.topData.GetSoftwareConfiguration(), object);
  // Restores the query of the recorded run, so that a dump or a new record shows it again.
  if (created) created->SetQuery(inputs.query);
  // Also called if the creation was refused, with null.
  return loader.Finish(created);
}
