#pragma once

#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyCanonicalToolKit.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyVersioningHelp.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"

class ZEOPolyCell;
class ZEOQDPolyBodyPart;
class ZEOTopology;

// The only implementation of the adapter, with an iterator over its pairs of cells.
class ZEO_OPERATORS_API ZEOQDPolyBodyPrivateAdapter : public ZEOQDPolyBodyAdapter {
 public:
  static ZEOQDPolyBodyPrivateAdapter* New(ZEOTopology* source, ZEOSoftwareConfiguration* configuration);

  void SetMeshOrientationVsSurfacicShell(short orientation) override { _Options.meshOrientation = orientation; }
  void ForceDuplicationMode() override { _Options.duplicateMeshes = true; }
  void EnableCanonicityTransfer() override { _Options.transferCanonicity = true; }
  HRESULT Run(ZEOPolyBody*& image, unsigned char check) override;
  ZEOPolyFace* GetImage(ZEOFace& face, short* orientation = nullptr) const override;
  ZEOPolyEdge* GetImage(ZEOEdge& edge, short* orientation = nullptr) const override;
  ZEOPolyVertex* GetImage(ZEOVertex& vertex) const override;
  HRESULT GetMapOfQDCellToPolyCell(ZEOMapOfPtrToPtr& map, int dimension) const override;
  HRESULT GetMapOfPolyCellToQDCell(ZEOMapOfPtrToPtr& map, int dimension) const override;
  void SetMatrixPosition(const ZEOMathTransformation* transformation) override;
  void EnablePolyVolumeMode() override { _Options.makeVolumes = true; }
  ZEOPolyVolume* GetImage(ZEOVolume& volume) const override;
  // Converts only these faces of the source. Null removes the limit. `part` must exist during the run.
  void SetPart(const ZEOQDPolyBodyPart* part) { _Options.part = part; }

  class Iterator;

  struct Options {
    std::optional<ZEOMathTransformation> position;
    short meshOrientation = -1;  // of free shells, relative to the oriented normals
    bool duplicateMeshes = false;
    bool transferCanonicity = false;
    bool makeVolumes = false;
    const ZEOQDPolyBodyPart* part = nullptr;
    bool isStrict = false;  // a cell that the image refuses makes the run fail; otherwise it has no image
  };

  // A cell of the source with its image. Orientations are 2 if there is none.
  struct Pair {
    ZEOCell* source;
    ZEOPolyCell* image;
    short sourceOrientation = 2;  // in the domain where it was found
    short imageOrientation = 2;   // relative to the source
    bool isFurther = false;       // the source has another image: it is in several domains, or torn
  };

  // What a run found out about the cells of the source. Arrays are indexed by dimension.
  struct Cells {
    std::vector<Pair> pairs[4];  // in the order in which the images were made
    ZEOObjectNumbers rankOf;     // by source: the number of its pair, from 1
    ZEOSetOfPtr full[3];         // sources with matter, or with their face, on all sides

    void Add(const Pair& pair);
    // Returns null for a cell without an image.
    const Pair* Find(const ZEOCell* source) const;
    template <class Image>
    Image* GetImage(const ZEOCell* source) const {
      const Pair* pair = Find(source);
      return pair ? static_cast<Image*>(pair->image) : nullptr;
    }
  };

  // The domains that a run has to convert.
  struct Domains {
    ZEOListPtrZEODomain vertices;
    ZEOListPtrZEODomain wires;
    ZEOListPtrZEODomain shells;
    ZEOListPtrZEODomain fullShells;  // with the matter of a volume on both sides
    ZEOListPtrZEODomain volumeShells;
    ZEOListPtrZEOFace facesMetTwice;  // between two volumes
    ZEOListPtrZEOVolume volumes;
  };

 private:
  ZEOQDPolyBodyPrivateAdapter(ZEOTopology& source, ZEOSoftwareConfiguration* configuration);

  void UpdateSettings();
  HRESULT CollectDomains(Domains& domains);
  HRESULT GetHighDomainsFromLump(const ZEODomain& lump, Domains& domains);
  void CollectFacesMetTwice(const ZEODomain& shell, ZEOObjectNumbers& nbMeetings, Domains& domains);
  void UpdateSetOfFullCells(const ZEODomain& domain);
  HRESULT AssociateLabelToPolyBody(ZEOPolyBody& body, unsigned char check) const;
  Poly::OriginLabel GetOriginLabel() const;

  ZEOTopology& _Source;
  ZEOQDPolyVersioningHelp _VersioningHelp;
  ZEOQDPolyCanonicalToolKit _CanonicalToolKit;
  Options _Options;
  Cells _Cells;
};

// Visits the pairs of source and image: those of one dimension, or with -1 all of them, lowest dimension first.
//   for (ZEOQDPolyBodyPrivateAdapter::Iterator it(*adapter, -1); !it.End(); ++it) …
class ZEO_OPERATORS_API ZEOQDPolyBodyPrivateAdapter::Iterator {
 public:
  Iterator(const ZEOPQDPolyBodyAdapter& adapter, int dimension);
  void Begin();
  unsigned char End() const { return _Dimension > _LastDimension; }
  Iterator& operator++();

  // Return null at the end.
  ZEOCell* GetSource() const;
  ZEOPolyCell* GetImage() const;

  // Return the source or image if it is of this kind, otherwise null.
  ZEOVertex* GetVertexSource() const;
  ZEOPolyVertex* GetVertexImage() const;
  ZEOVolume* GetVolumeSource() const;
  ZEOPolyVolume* GetVolumeImage() const;
  // `orientation` is that of the source in the domain where it was found. It is 2 if there is none, and for a face
  // between two volumes.
  ZEOEdge* GetEdgeSource(short* orientation = nullptr) const;
  ZEOFace* GetFaceSource(short* orientation = nullptr) const;
  // `orientation` is that of the image relative to its source. It isn't written if there is none.
  ZEOPolyEdge* GetEdgeImage(short* orientation = nullptr) const;
  ZEOPolyFace* GetFaceImage(short* orientation = nullptr) const;

  // Returns false and orientation 2 for vertices and volumes.
  unsigned char GetImageOrientationVsSource(short& orientation) const;
  // Returns whether the source had an image before this one, because it is in several domains.
  unsigned char IsFurtherImage() const { return !End() && GetPair()->isFurther; }
  // Returns whether the source has matter on all sides; for an edge or vertex also whether it lies inside a face.
  unsigned char IsAFullCell() const;

 private:
  void SkipFinishedDimensions();
  // Returns null at the end.
  const Pair* GetPair() const { return End() ? nullptr : &_Cells.pairs[_Dimension][_Position]; }

  const Cells& _Cells;
  int _FirstDimension, _LastDimension, _Dimension;
  std::size_t _Position = 0;  // among the pairs of the dimension
};
