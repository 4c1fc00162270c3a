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

// Owns every object created in it, and is an object itself, with tag 0 and in no other factory. A factory and its
// objects may be used by one thread at a time.
class ZEO_KERNEL_API ZEOGeoFactory : public ZEOIKVXObject {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Factory, ZEOKVXKind::Factory};

  // Mode 0 removes only the object. Mode 1 also removes, recursively, the objects that it used and that nothing else
  // uses. Returns 1 for null, for an object that is removed already, and for one that is still in use; E_FAIL for an
  // object of another factory. Objects that a caller passed to an operator aren't removed along with their users, but
  // only by a call for themselves. If they are still in use at that call, they are removed with their last user.
  HRESULT Remove(ZEOIKVXObject* object, int mode = 1);
  // Releases the memory of removed objects whose tags are above `lastKept`. Removed objects keep about 100 bytes each,
  // so that their type and tag can still be queried. By this call a host guarantees that nobody queries these objects
  // any more, nor uses a journal or an error that names them; new objects will reuse their memory. For a series of
  // previews, `lastKept` is the last tag from before the first one. Returns 1 and does nothing while there are
  // operators in the factory.
  HRESULT ForgetRemoved(unsigned int lastKept = 0);

  const ZEOTolerance& GetTolerance() const { return _tolerance; }
  // Returns null if the tag is unknown or its object is removed.
  ZEOIKVXObject* GetObjectFromTag(unsigned int tag) const;
  // Lists all objects that aren't removed, by ascending tag.
  void GetObjects(ZEOListPtrZEOIKVXObject& objects) const;
  int GetNbObjects() const { return _nbObjects; }
  unsigned int GetLastTag() const { return _lastTag; }

  // Create empty topology.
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
  ZEOVertexInVolume* CreateVertexInVolume(ZEOVertex& vertex);  // contains the vertex
  ZEOVertexInFace* CreateVertexInFace();
  // Creates a domain for loose cells of this dimension: a lump, a shell, a wire, or a vertex in a volume.
  ZEODomain* CreateDomain(int dimension);

  // Create exact geometry, or return null if it would be degenerate. Points outside the model size give null, too.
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

  // The curve of an exact edge is an interval of another curve. Its vertices are macro points, where the ends of such
  // curves meet.
  ZEOEdgeCurve* CreateEdgeCurve(ZEOCurve& curve, const ZEOCrvLimits& limits, short orientation);
  ZEOMacroPoint* CreateMacroPoint();

 protected:
  explicit ZEOGeoFactory(const ZEOTolerance& tolerance);
  ~ZEOGeoFactory() override;

  // Creates an object that exists until the factory's content is deleted, unless it is removed and forgotten.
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

  // The uses by which bodies, domains and cells hold each other are allocated together with the objects. Unlike
  // objects, they can be deleted completely, and their memory is reused.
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

  // Operators may access objects as long as they exist, so the objects of a closed factory are deleted with its last
  // operator.
  void AddOperator();
  void RemoveOperator();
  void EndWhenClosed();

  struct Storage;  // memory of the objects, and their tags
  std::unique_ptr<Storage> _storage;
  ZEOTolerance _tolerance;
  int _nbObjects = 0;  // objects that aren't removed
  int _nbOperators = 0;
  bool _isClosed = false;
  unsigned int _lastTag = 0;
};

// Functions for loaders and for copies of whole factories only. Every factory has this class.
class ZEO_KERNEL_API ZEOGeoFactoryProtected : public ZEOGeoFactory {
 public:
  static ZEOGeoFactoryProtected* GetFactoryProtectedInterface(ZEOGeoFactory* factory) {
    return static_cast<ZEOGeoFactoryProtected*>(factory);
  }

  void SetTolerance(const ZEOTolerance& tolerance) { _tolerance = tolerance; }

  // Gives the newest object its recorded tag, and frees the one that it got at its creation. For the factory itself,
  // sets the highest tag used so far, before any object is created. E_FAIL if another object has the tag, and for tags
  // beyond the range of int, which would leave none for new objects.
  HRESULT SetTag(ZEOIKVXObject* object, unsigned int tag);

 protected:
  using ZEOGeoFactory::ZEOGeoFactory;
};

// The polyhedral view of a factory. Every factory is created with this class.
class ZEO_KERNEL_API ZEOGeoPolyFactory : public ZEOGeoFactoryProtected {
 public:
  static ZEOGeoPolyFactory* GetPolyFactory(ZEOGeoFactory* factory, int = 1) {
    return static_cast<ZEOGeoPolyFactory*>(factory);
  }
  static ZEOGeoPolyFactory* RetrieveGeoPolyFactoryFromContainer(ZEOGeoFactory* factory) {
    return GetPolyFactory(factory);
  }
  ZEOGeoFactory* GetGeoFactory() { return this; }

  // Create empty topology that is marked as polyhedral.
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

  // Create polyhedral geometry, or return null if that isn't possible. The factory takes its own references to counted
  // arguments. A point may serve several vertices.
  ZEOGeoPolyPoint* CreatePoint(ZEOPolyPoint& point);
  using ZEOGeoFactory::CreatePointOnSurface;
  ZEOGeoPolyPointOnSurface* CreatePointOnSurface(ZEOPolySurfaceVertex& point, ZEOGeoPolySurface& surface);
  ZEOGeoPolyPointOnSurface* CreatePointOnSurface(ZEOPolyMeshPoint& point, ZEOGeoPolySurface& surface);
  using ZEOGeoFactory::CreatePointOnCurve;
  // `point` is a vertex of the curve, or a point on a bar.
  ZEOGeoPolyPointOnCurve* CreatePointOnCurve(ZEOIPolyPoint& point, ZEOGeoPolyCurve& curve, const ZEOCrvParam& param);

  // Needs at least 2 points. The tangents point along the curve.
  ZEOGeoPolyCurve* CreateCurve(ZEOIPolyCurve& polyCurve, ZEOCurve* reference = nullptr);
  ZEOGeoPolyCurve* CreateCurve(ZEOIPolyCurve& polyCurve, const ZEOMathVector& startTangent,
                               const ZEOMathVector& endTangent, ZEOCurve* reference = nullptr);
  ZEOGeoPolyCurveOnSurface* CreateCurveOnSurface(ZEOIPolySurfaceVertexLine& line, ZEOGeoPolySurface& surface,
                                                 const ZEOMathDirection* startNormal = nullptr,
                                                 const ZEOMathDirection* endNormal = nullptr);
  ZEOGeoPolyMeshCurve* CreateCurveOnSurface(ZEOIPolyMeshCurve& curve, ZEOGeoPolySurface& surface);
  // Needs one (u, v) for each point of the reference curve.
  ZEOGeoPolyCurveOnPlane* CreateCurveOnPlane(ZEOGeoPolyCurve& reference, ZEOSurface& planar,
                                             const ZEOListValZEOMathPoint2D& uv);
  // The lists are parallel, ascending along the reference curve. If both are empty, positions at equal ratios of the
  // lengths are coupled. Only the bar and the length in it count, whichever curve the parameters name.
  ZEOGeoPolyCouplingCurve* CreateCouplingCurve(ZEOGeoPolyCurve& reference, ZEOGeoPolyCurve& other, short orientation,
                                               const ZEOListValZEOCrvParam& onReference,
                                               const ZEOListValZEOCrvParam& onOther);
  // Creates a curve from the part between two parameters, with the points in between.
  ZEOGeoPolyCurve* CreateCurveBetween(ZEOGeoPolyCurve& curve, const ZEOCrvParam& from, const ZEOCrvParam& to);

  // `orientation` is that of the mesh's normals relative to the reference: 1, -1, or 0 if not known. Finalises an
  // unfinished mesh.
  ZEOGeoPolySurface* CreateSurface(ZEOIPolyMesh& mesh, ZEOSurface* reference, short orientation);
  // Returns null if the body isn't native.
  ZEOGeoPolyBody* CreateGeoPolyBody(ZEOPolyBody& body, void* = nullptr);

 private:
  friend ZEO_KERNEL_API ZEOGeoFactory* ZEOCreateKVXContainer(double scale);
  template <class T>
  static T* MakePolyhedral(T* topology);
  explicit ZEOGeoPolyFactory(const ZEOTolerance& tolerance) : ZEOGeoFactoryProtected(tolerance) {}
};

// Creates a factory with one reference; `scale` is its resolution.
ZEO_KERNEL_API ZEOGeoFactory* ZEOCreateKVXContainer(double scale = 0.001);
// Deletes all objects of the factory, including removed ones, and releases the reference from its creation: at once, or
// with the last operator that works in it. The emptied factory itself is deleted with its last reference.
ZEO_KERNEL_API void ZEOCloseKVXContainer(ZEOGeoFactory* factory);

// Creates the curve of an exact edge on a face with this rectangle on its surface.
ZEO_KERNEL_API ZEOCurveOnSurface* ZEOCreateCurveOnSurface(ZEOGeoFactory& factory, ZEOCurve& curve, ZEOSurface& surface,
                                                          const ZEOSurLimits& limits);
