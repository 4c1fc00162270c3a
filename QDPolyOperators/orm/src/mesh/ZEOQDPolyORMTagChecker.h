#pragma once

#include "orm/ZEOQDPolyORMMesh.h"

class ZEOBody;

// Copies the tags of a model to its working mesh. With an origin context, every tag must be that of a cell of the
// origin body, of the right kind. Invalid tags are refused or ignored.
class ZEOQDPolyORMTagChecker {
 public:
  ZEOQDPolyORMTagChecker(ZEOQDPolyORMMesh& mesh, const ZEOKVXOrmModel& model, bool ignoreInvalidTags)
      : _Mesh(mesh), _Model(model), _Ignore(ignoreInvalidTags) {}

  HRESULT CheckTagsWithOriginBody(bool convergence);

 private:
  // A kind of object to which tags are linked, with its names in the traces.
  struct Entity {
    const char* name;
    const char* unknown;
    int cellDimension;
    bool isElement = false;
  };

  HRESULT CollectCells();
  HRESULT CollectNeighbours();
  // Returns 1 for a tag that has to be skipped.
  HRESULT CheckTag(int tag, const Entity& entity);
  HRESULT RefuseKind(int tag, const Entity& entity) const;

  HRESULT LinkNodes(int tag);
  HRESULT LinkElements(int tag);
  HRESULT LinkBars(int tag);
  HRESULT LinkFacets(int tag);
  // Returns null if the mesh doesn't have the element, and traces it unless the element was left out.
  ZEOQDPolyORMElement* FindElement(int id, const char* text, bool always) const;

  ZEOQDPolyORMMesh& _Mesh;
  const ZEOKVXOrmModel& _Model;
  const bool _Ignore;
  ZEOMapOfIntToPtr _CellOfTag;  // all cells of the origin body
  ZEOHTable_D _InvalidTags;
};
