/*
 * Offers the partition of a plane along wires as an operator, with its creation, recording, dump
 * and loading. The creation functions check the wires and the optional carrier of the plane, and
 * pass them to an extension object. The setters only write into the options of that extension, so
 * they must be called before the run. The run hands these options to a fresh partition engine,
 * then takes over its result body and sorts the faces beside each wire into two maps, from which
 * they can be retrieved afterwards.
 */
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"

#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPlanarPartitionEngine.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "planar/ZEOQDPolyBentSheet.h"

// The implementation object: leaves everything to the partition engine.
class ZEOQDPolyPlanarPartitionTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyPlanarPartitionTopExt, "PolyPlanarPartition")

  // At most one of `surface` and `planarBody` is set. It represents the plane.
  ZEOQDPolyPlanarPartitionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& wires,
                                 const ZEOMathPlane& plane, ZEOPlane* surface, ZEOBody* planarBody)
      : ZEOQDPolyOperTopExt(factory, topData),
        _Wires(wires),
        _Plane(plane),
        _Surface(surface),
        _PlanarBody(planarBody) {}

  // Written by the setters of the operator. The run, the declaration of the inputs, the record and
  // the dump all read it.
  ZEOQDPolyPlanarPartitionOptions options;
  ZEOMapOfPtrToPtr firstFaces, secondFaces;  // by input wire

  // Clears first, so that after a failed run neither map holds faces of an earlier one. The maps
  // and the result are only filled once the engine has returned S_OK.
  int RunOperator() override {
    Clear();
    ZEOQDPolyPlanarPartitionEngine engine(_PolyFactory, _Wires, GetSoftwareConfiguration(), _Plane, options);
    engine.SetJournal(GetWorkingJournal());
    // Lists of cells count from 1, so this is the first face of the planar body.
    if (_PlanarBody) engine.SetReferenceFace(ZEOKVXCast<ZEOFace>(_PlanarBody->GetCells(2)[1]));
    // The surface may stay null, when the operator was created from a mathematical plane alone.
    engine.SetReferenceSurface(_PlanarBody ? ZEOTopBodyTools::GetInfinitePlanarBodySurface(_PlanarBody) : _Surface);
    engine.RecordKVXProgressBar(CreateChildProgressBar(0.0, 100.0));
    const HRESULT result = engine.Run();
    if (engine.HasBeenInterrupted()) Interrupt();
    // If the engine recorded events, the error also carries the cells that meet, so that the
    // caller can show where the wires conflict. Other failures get the general error below.
    if (result < 0 && !engine.GetEvents().AreNone()) {
      return Fail("TopOpInShellFromClosedWireOperator_ERR_6880", engine.GetCellsThatMeet(), "ZEOTopologicalOperators");
    }
    // Positive codes count as failures too, since only S_OK comes with a complete result.
    if (result != S_OK) return Fail("TopOpInCloseInvalidOpening", "ZEOTopologicalOperators");

    for (const auto& [wire, left, right] : engine.GetSides()) {
      // The engine reports sides relative to the wire. With orientation 1 the first face is the
      // left one; with -1 the faces are turned over, so the right one becomes the first.
      const bool isTurned = options.orientation != 1;
      firstFaces.Insert(wire, isTurned ? right : left);
      secondFaces.Insert(wire, isTurned ? left : right);
    }
    SetResult(engine.TakeResult());
    return S_OK;
  }

  void Clear() override {
    firstFaces.RemoveAll();
    secondFaces.RemoveAll();
    ZEOQDPolyOperTopExt::Clear();
  }

  void RequireDefinitionOfInputAndOutputObjects() override {
    // The wires count as changed when the faces use their own edges. ZEOLoadPolyPlanarPartition
    // recognizes the option by this kind of input, so both places must agree.
    AddInputBody(&_Wires, options.keepsEdges ? ZEOChangedInput : ZEOReadInput);
    // The carrier of the plane comes after the wires. Among the read inputs it is therefore the
    // second, or the first if the wires are a changed input; the loader computes its position from
    // this.
    if (_PlanarBody) {
      AddInputBody(_PlanarBody, ZEOReadInput);
    } else if (_Surface) {
      AddInputObject(_Surface, ZEOReadInput);
    }
  }
  short GetRecordVersion() const override { return 2; }
  void DescribeRecord(ZEOQDPolyRecord& record) override {
    DescribePolyInputs(record);
    record.Plane("MathPlane", _Plane);
    record.Short("PartitionOri", options.orientation);
    record.Short("WireSideSpec", options.wireSide);
    record.Long("AlternativeMode", options.faceSelection);
    record.Boolean("KeepEdgesMode", options.keepsEdges);
    record.Boolean("EnableFullEdges", options.keepsFullEdges, 2);
  }

  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override {
    ZEOQDPolyOperTopExt::DumpOutputExt(out);
    if (GetResult()) out << " ------------------------------------------------------------------------\n";
  }

 private:
  ZEOBody& _Wires;
  ZEOMathPlane _Plane;
  ZEOPlane* const _Surface;
  ZEOBody* const _PlanarBody;
};

void ZEOQDPolyPlanarPartitionTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpTitle(out, 29, "#     ZEOQDPolyPlanarPartition      ");
  ZEOQDPolyDumpLevel(out, GetSoftwareConfiguration());
  out << "  * Wire Body = " << ZEOQDPolyNameAndTag{&_Wires} << "\n";
  if (_PlanarBody) {
    out << " Infinite planar body = " << ZEOQDPolyNameAndTag{_PlanarBody} << "\n";
  } else if (_Surface) {
    out << " Planar surface = " << ZEOQDPolyNameAndTag{_Surface} << "\n";
  } else {
    out << " No infinite planar body \n";
  }
  out << "  Mathematical plane  = " << _Plane << "\n";

  // Prints the name of a code that is 1, -1 or 0. A null name marks a code that is not allowed: 0
  // as orientation is printed as "0 (Unexpected value)", but as wire side it is " FULL ".
  const auto dumpCode = [&](const char* title, int value, const char* positive, const char* negative,
                            const char* zero) {
    const char* name = value == 1 ? positive : value == -1 ? negative : value == 0 ? zero : nullptr;
    out << title;
    if (name) {
      out << name;
    } else {
      out << value << " (Unexpected value)";
    }
    out << "\n\n";
  };
  if (options.orientation == 2) {
    out << " Partition Orientation =  UNKNOWN (unexpected value) \n\n";
  } else {
    dumpCode(" Partition Orientation = ", options.orientation, " POSITIVE ", " NEGATIVE ", nullptr);
  }
  // 2 is the default of this option, so it gets a text of its own instead of being reported as
  // unexpected.
  if (options.wireSide == 2) {
    out << " Wire Side Spec =  UNKNOWN \n\n";
  } else {
    dumpCode(" Wire Side Spec = ", options.wireSide, " LEFT ", " RIGHT ", " FULL ");
  }
  constexpr const char* Selections[] = {"ALL", "OUTER Faces only",
                                        "Alternative Mode (from Outer Faces then internal holes then inner faces ...)"};
  const int selection = options.faceSelection;
  // The range is tested before the array is read, because the setter accepts every int.
  out << "  Face Selection Mode = " << selection << " : "
      << (selection >= 0 && selection <= 2 ? Selections[selection] : " Unexpected value !") << "\n\n";
  out << "  Keep Edges Mode = "
      << (options.keepsEdges ? "TRUE (Copy Mode for Journal)" : "FALSE (NoCopy Mode for Journal)") << "\n\n";
  out << "  Full Edges Mode = "
      << (options.keepsFullEdges ? "TRUE (Full edges will be kept in the final result)"
                                 : "FALSE (Full edges will be removed from the final result)")
      << "\n\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyPlanarPartitionTopOper)

void ZEOQDPolyPlanarPartitionTopOper::SetPartitionOrientation(short orientation) {
  GetExtension().options.orientation = orientation;
}
void ZEOQDPolyPlanarPartitionTopOper::SetWireSideSpecification(short side) { GetExtension().options.wireSide = side; }
void ZEOQDPolyPlanarPartitionTopOper::SetFaceSelectionMode(int mode) { GetExtension().options.faceSelection = mode; }
void ZEOQDPolyPlanarPartitionTopOper::EnableKeepEdges() { GetExtension().options.keepsEdges = true; }
void ZEOQDPolyPlanarPartitionTopOper::EnableFullEdges() { GetExtension().options.keepsFullEdges = true; }
// Only the address is stored, so the sheet must outlive the run of the operator.
void ZEOQDPolyCutSheet(ZEOQDPolyPlanarPartitionTopOper& partition, const ZEOQDPolyBentSheet& sheet) {
  static_cast<ZEOQDPolyPlanarPartitionTopExt&>(partition.GetPolyOperExtension()).options.sheet = &sheet;
}

// Looks the wire up in the maps of the last run, so it must be a wire of the input body, not of
// the result. With orientation 1, `first` is the face on its left and `second` the one on its
// right.
void ZEOQDPolyPlanarPartitionTopOper::RetrieveFinalFacesFromInputWire(ZEOWire& wire, ZEOFace*& first,
                                                                      ZEOFace*& second) const {
  first = static_cast<ZEOFace*>(GetExtension().firstFaces.Get(&wire));
  second = static_cast<ZEOFace*>(GetExtension().secondFaces.Get(&wire));
}

namespace {

// Common end of all ways to create the operator. It returns null unless the body is polyhedral and
// consists of wires only, that is, of cells of dimension 1.
ZEOQDPolyPlanarPartitionTopOper* Create(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires,
                                        const ZEOMathPlane& plane, ZEOPlane* surface, ZEOBody* planarBody) {
  if (!ZEOQDPolyArePolyhedral(wires) || !wires->IsHomogeneous(1)) return nullptr;
  // The loader comes here directly with a body from the stream, so the test cannot be left to the
  // public function for planar bodies.
  if (planarBody && !ZEOTopBodyTools::GetInfinitePlanarBodySurface(planarBody)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyPlanarPartitionTopOper>(factory, topData, *wires, plane, surface,
                                                                     planarBody);
}

}  // namespace

ZEOQDPolyPlanarPartitionTopOper* ZEOCreatePolyPlanarPartitionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                     ZEOBody* wires, const ZEOMathPlane& plane) {
  return Create(factory, topData, wires, plane, nullptr, nullptr);
}
ZEOQDPolyPlanarPartitionTopOper* ZEOCreatePolyPlanarPartitionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                     ZEOBody* wires, ZEOPlane* plane) {
  // The mathematical plane is read from the surface here, and the surface is passed along to
  // become the reference surface of the engine.
  return plane ? Create(factory, topData, wires, plane->GetPlane(), plane, nullptr) : nullptr;
}
ZEOQDPolyPlanarPartitionTopOper* ZEOCreatePolyPlanarPartitionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                     ZEOBody* wires, ZEOBody* planarBody) {
  // Gives null unless the body represents an infinite plane; then no operator is created.
  const ZEOPlane* surface = ZEOTopBodyTools::GetInfinitePlanarBodySurface(planarBody);
  return surface ? Create(factory, topData, wires, surface->GetPlane(), nullptr, planarBody) : nullptr;
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyPlanarPartition(ZEOKVXStream& stream, short level,
                                                                        short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // The kind of input as which the wires were recorded determines whether their edges are kept.
  const bool keepsEdges = loader.GetChangedInputs().Size() > 0;
  ZEOBody* wires = keepsEdges ? loader.GetChangedInput<ZEOBody>(1) : loader.GetReadInput<ZEOBody>(1);
  // Inputs of each kind are numbered separately. With kept edges the wires are changed input 1 and
  // the plane is read input 1; otherwise the wires take read input 1 and the plane follows as 2.
  const int position = keepsEdges ? 1 : 2;
  // Body and surface are asked for at the same position, because at most one of them was recorded.
  ZEOBody* planarBody = loader.GetReadInput<ZEOBody>(position);
  ZEOPlane* surface = loader.GetReadInput<ZEOPlane>(position);
  // The plane starts as a default one here; DescribeRecord lists it among the recorded values,
  // together with the options.
  return loader.Finish(Create(loader.GetFactory(), &loader.GetTopData(), wires, {}, surface, planarBody));
}
