#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOIKVXObject.h"
#include "ZEOMathematics/ZEOTolerance.h"

class ZEOCircle;
class ZEOCone;
class ZEOCrvLimits;
class ZEOCurve;
class ZEOCurveOnSurface;
class ZEOCylinder;
class ZEOEdgeCurve;
class ZEOGeoPolyBody;
class ZEOGeoPolyCouplingCurve;
class ZEOGeoPolyCurve;
class ZEOGeoPolyCurveOnPlane;
class ZEOGeoPolyCurveOnSurface;
class ZEOGeoPolyMeshCurve;
class ZEOGeoPolyPoint;
class ZEOGeoPolyPointOnCurve;
class ZEOGeoPolyPointOnSurface;
class ZEOGeoPolySurface;
class ZEOIPolyCurve;
class ZEOIPolyMesh;
class ZEOIPolyMeshCurve;
class ZEOIPolyPoint;
class ZEOIPolySurfaceVertexLine;
class ZEOLine;
class ZEOLoop;
class ZEOLump;
class ZEOMacroPoint;
class ZEOMathAxis;
class ZEOMathPlane;
class ZEOPlane;
class ZEOPoint;
class ZEOPointOnCurve;
class ZEOPointOnSurface;
class ZEOPolyBody;
class ZEOPolyMeshPoint;
class ZEOPolyPoint;
class ZEOPolySurfaceVertex;
class ZEOSphere;
class ZEOSurParam;
class ZEOSurface;
class ZEOTorus;
class ZEOVertexInFace;
class ZEOVertexInVolume;
struct ZEOSurLimits;

// Owns every object made in it, and is an object itself, with tag 0 and in no other factory.
// A factory with its objects is used by one thread at a time.
class ZEO_KERNEL_API ZEOGeoFactory : public ZEOIKVXObject {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Factory, ZEOKVXKind::Factory};

  // Mode 0 removes the object alone; mode 1 then also, downwards, what it used and what has no user left.
  // 1 for null, for an object that is removed already, and for one still in use. E_FAIL for one of another factory.
  // What a caller gave to an operator goes only by a call of its own; while it is in use, that call lets it go with its
  // last user.
  HRESULT Remove(ZEOIKVXObject* object, int mode = 1);
  // A removed object can still be asked what it was, which takes some 100 bytes. Here a host says that nobody will ask
  // those with higher tags than the given one, nor use a journal or an error that names them: they leave their places
  // to new objects. For previews that follow each other, the tag is the last one from before the first. Answers 1, and
  // does nothing, while there are operators in the factory.
  HRESULT ForgetRemoved(unsigned int lastKept = 0);

  const ZEOTolerance& GetTolerance() const { return _tolerance; }
  // Null when unknown or removed.
  ZEOIKVXObject* GetObjectFromTag(unsigned int tag) const;
  // All living objects, by rising tag.
  void GetObjects(ZEOListPtrZEOIKVXObject& objects) const;
  int GetNbObjects() const { return _nbObjects; }
  unsigned int GetLastTag() const { return _lastTag; }

  // Empty topology.
  ZEOBody* CreateBody();
  ZEOLump* CreateLump();
  ZEOVolume* CreateVolume();
  ZEOShell* CreateShell();
  ZEOFace* CreateFace();
  ZEOLoop* CreateLoop();
  ZEOWire* CreateWire();
  ZEOEdge* CreateEdge();
  ZEOVertex* CreateVertex();
  ZEOVertexInVolume* CreateVertexInVolume();
  ZEOVertexInVolume* CreateVertexInVolume(ZEOVertex& vertex);  // with the vertex in it
  ZEOVertexInFace* CreateVertexInFace();
  // For loose cells of that dimension: a lump, a shell, a wire, or a vertex in a volume.
  ZEODomain* CreateDomain(int dimension);

  // Exact geometry; null when degenerate.
  // Null outside the model size.
  ZEOPoint* CreateCartesianPoint(const ZEOMathPoint& position);
  ZEOLine* CreateLine(const ZEOMathPoint& start, const ZEOMathPoint& end);
  ZEOLine* CreateLine(const ZEOMathPoint& origin, const ZEOMathDirection& direction);
  ZEOCircle* CreateCircle(const ZEOMathPlane& plane, double radius);
  ZEOPlane* CreatePlane(const ZEOMathPlane& plane);
  ZEOCylinder* CreateCylinder(const ZEOMathAxis& axis, double radius, double startHeight, double endHeight,
                              double startAngle, double endAngle);
  ZEOSphere* CreateSphere(const ZEOMathAxis& axis, double radius);
  ZEOCone* CreateCone(const ZEOMathAxis& axis, double radius, double angle, double startAngle, double endAngle,
                      double startLength, double endLength);
  ZEOTorus* CreateTorus(const ZEOMathAxis& axis, double mainRadius, double startAngle, double endAngle,
                        double secondRadius, double startSecondAngle, double endSecondAngle);
  ZEOPointOnSurface* CreatePointOnSurface(const ZEOSurParam& param);
  ZEOPointOnCurve* CreatePointOnCurve(const ZEOCrvParam& param);

  // An exact edge takes a stretch of a curve, its vertices the points where the ends of such stretches meet.
  ZEOEdgeCurve* CreateEdgeCurve(ZEOCurve& curve, const ZEOCrvLimits& limits, short orientation);
  ZEOMacroPoint* CreateMacroPoint();

 protected:
  explicit ZEOGeoFactory(const ZEOTolerance& tolerance);
  ~ZEOGeoFactory() override;

  // Makes an object that lives as long as the factory's content, unless it is removed and forgotten.
  template <class T, class... Arguments>
  T* New(Arguments&&... arguments) {
    T* object = new (Allocate(T::Kinds.first, sizeof(T))) T(*this, std::forward<Arguments>(arguments)...);
    Register(*object);
    return object;
  }

 private:
  friend class ZEOGeoFactoryProtected;
  friend class ZEOKVXOperator;
  friend class ZEODomain;
  friend class ZEOTopObject;

  friend ZEO_KERNEL_API void ZEOCloseKVXContainer(ZEOGeoFactory* factory);
  friend ZEO_KERNEL_API ZEOCurveOnSurface* ZEOCreateCurveOnSurface(ZEOGeoFactory& factory, ZEOCurve& curve,
                                                                   ZEOSurface& surface, const ZEOSurLimits& limits);

  // The records by which bodies, domains and cells hold each other stand among the objects. Unlike these they leave
  // nothing behind: the memory of a deleted one serves again.
  static constexpr std::size_t UseSize = 48;
  template <class Use>
  Use* NewUse() {
    static_assert(sizeof(Use) <= UseSize && std::is_trivially_destructible_v<Use>);
    return new (AllocateUse()) Use();
  }
  void DeleteUse(void* use);
  void* AllocateUse();

  void* Allocate(ZEOKVXKind kind, std::size_t size);
  void Register(ZEOIKVXObject& object);
  void DeleteObjects();
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  // An operator may touch objects until its own end: those of a closed factory go with the last operator.
  void AddOperator();
  void RemoveOperator();
  void EndWhenClosed();

  struct Storage;  // Memory of the objects, and their tags.
  std::unique_ptr<Storage> _storage;
  ZEOTolerance _tolerance;
  int _nbObjects = 0;  // Living ones.
  int _nbOperators = 0;
  bool _isClosed = false;
  unsigned int _lastTag = 0;
};

// What only loaders and copies of whole factories may do. Every factory can be seen so.
class ZEO_KERNEL_API ZEOGeoFactoryProtected : public ZEOGeoFactory {
 public:
  static ZEOGeoFactoryProtected* GetFactoryProtectedInterface(ZEOGeoFactory* factory) {
    return static_cast<ZEOGeoFactoryProtected*>(factory);
  }

  void SetTolerance(const ZEOTolerance& tolerance) { _tolerance = tolerance; }

  // Gives the newest object its recorded tag and takes back the one it got at its creation. For the factory itself:
  // sets the highest tag given, before any object is made. E_FAIL when another object has the tag, and for tags beyond
  // the range of int, which leave no room for new objects.
  HRESULT SetTag(ZEOIKVXObject* object, unsigned int tag);

 protected:
  using ZEOGeoFactory::ZEOGeoFactory;
};

// The polyhedral view of a factory. Every factory is made as one.
class ZEO_KERNEL_API ZEOGeoPolyFactory : public ZEOGeoFactoryProtected {
 public:
  static ZEOGeoPolyFactory* GetPolyFactory(ZEOGeoFactory* factory, int = 1) {
    return static_cast<ZEOGeoPolyFactory*>(factory);
  }
  static ZEOGeoPolyFactory* RetrieveGeoPolyFactoryFromContainer(ZEOGeoFactory* factory) {
    return GetPolyFactory(factory);
  }
  ZEOGeoFactory* GetGeoFactory() { return this; }

  // The same empty objects, marked as polyhedral.
  ZEOBody* CreateBody();
  ZEOLump* CreateLump();
  ZEOVolume* CreateVolume();
  ZEOShell* CreateShell();
  ZEOFace* CreateFace();
  ZEOLoop* CreateLoop();
  ZEOWire* CreateWire();
  ZEOEdge* CreateEdge();
  ZEOVertex* CreateVertex();
  ZEOVertexInVolume* CreateVertexInVolume();
  ZEOVertexInVolume* CreateVertexInVolume(ZEOVertex& vertex);
  ZEOVertexInFace* CreateVertexInFace();
  ZEODomain* CreateDomain(int dimension);

  // Polyhedral geometry; null when it cannot be made. The factory takes references of its own on counted arguments.
  // A point may serve several vertices.
  ZEOGeoPolyPoint* CreatePoint(ZEOPolyPoint& point);
  using ZEOGeoFactory::CreatePointOnSurface;
  ZEOGeoPolyPointOnSurface* CreatePointOnSurface(ZEOPolySurfaceVertex& point, ZEOGeoPolySurface& surface);
  ZEOGeoPolyPointOnSurface* CreatePointOnSurface(ZEOPolyMeshPoint& point, ZEOGeoPolySurface& surface);
  using ZEOGeoFactory::CreatePointOnCurve;
  // A curve vertex or a point on a bar.
  ZEOGeoPolyPointOnCurve* CreatePointOnCurve(ZEOIPolyPoint& point, ZEOGeoPolyCurve& curve, const ZEOCrvParam& param);

  // At least 2 points. The tangents run along the curve.
  ZEOGeoPolyCurve* CreateCurve(ZEOIPolyCurve& polyCurve, ZEOCurve* reference = nullptr);
  ZEOGeoPolyCurve* CreateCurve(ZEOIPolyCurve& polyCurve, const ZEOMathVector& startTangent,
                               const ZEOMathVector& endTangent, ZEOCurve* reference = nullptr);
  ZEOGeoPolyCurveOnSurface* CreateCurveOnSurface(ZEOIPolySurfaceVertexLine& line, ZEOGeoPolySurface& surface,
                                                 const ZEOMathDirection* startNormal = nullptr,
                                                 const ZEOMathDirection* endNormal = nullptr);
  ZEOGeoPolyMeshCurve* CreateCurveOnSurface(ZEOIPolyMeshCurve& curve, ZEOGeoPolySurface& surface);
  // One (u, v) per point of the reference curve.
  ZEOGeoPolyCurveOnPlane* CreateCurveOnPlane(ZEOGeoPolyCurve& reference, ZEOSurface& planar,
                                             const ZEOListValZEOMathPoint2D& uv);
  // Parallel lists, rising along the reference curve; both empty for equal ratios of the lengths. Parameters count by
  // bar and length alone, whichever curve they name.
  ZEOGeoPolyCouplingCurve* CreateCouplingCurve(ZEOGeoPolyCurve& reference, ZEOGeoPolyCurve& other, short orientation,
                                               const ZEOListValZEOCrvParam& onReference,
                                               const ZEOListValZEOCrvParam& onOther);
  // The piece between two parameters, with the points in between.
  ZEOGeoPolyCurve* CreateCurveBetween(ZEOGeoPolyCurve& curve, const ZEOCrvParam& from, const ZEOCrvParam& to);

  // Orientation of the mesh's normals against the reference: 1, -1, 0 not known. Finalises an unfinished mesh.
  ZEOGeoPolySurface* CreateSurface(ZEOIPolyMesh& mesh, ZEOSurface* reference, short orientation);
  // Null when the body is not native.
  ZEOGeoPolyBody* CreateGeoPolyBody(ZEOPolyBody& body, void* = nullptr);

 private:
  friend ZEO_KERNEL_API ZEOGeoFactory* ZEOCreateKVXContainer(double scale);
  template <class T>
  static T* MakePolyhedral(T* topology);
  explicit ZEOGeoPolyFactory(const ZEOTolerance& tolerance) : ZEOGeoFactoryProtected(tolerance) {}
};

// A new factory with one reference; the scale is its resolution.
ZEO_KERNEL_API ZEOGeoFactory* ZEOCreateKVXContainer(double scale = 0.001);
// Deletes all objects of the factory, removed ones included, and gives that reference back: now, or with the last
// operator that works in it. The emptied factory itself goes with its last reference.
ZEO_KERNEL_API void ZEOCloseKVXContainer(ZEOGeoFactory* factory);

// The curve of an exact edge on a face whose rectangle on the surface is given.
ZEO_KERNEL_API ZEOCurveOnSurface* ZEOCreateCurveOnSurface(ZEOGeoFactory& factory, ZEOCurve& curve, ZEOSurface& surface,
                                                          const ZEOSurLimits& limits);
