#pragma once

#include "orm/ZEOQDPolyORMEdgeComponents.h"

class ZEOTolerance;

// Finds the thinnest arm of the matter that an iso-surface encloses. In an arm, the surface forms a single ring around
// one to three nodes, between two parts of matter. At the border of the model, it forms two separate cuts between two
// parts. The iso-nodes must have been computed.
class ZEOQDPolyORMDetailFinder {
 public:
  // Options in which the callers differ.
  struct Rules {
    bool growsCandidates = false;  // groups of three may also be extended from their second node
    bool comparesCuts = false;     // a lone border node is judged by its cut bars, not by the others
    bool forcesThirdRing = false;  // tries groups of three even if smaller ones gave a result
    int capturedDetail = 0;        // number of the detail that is written to the capture folder, 0 for none
  };

  ZEOQDPolyORMDetailFinder(ZEOQDPolyORMMesh& mesh, const ZEOTolerance& tolerance, double iso, bool reverses,
                           const Rules& rules)
      : _Mesh(mesh), _Tolerance(tolerance), _Iso(iso), _Reverses(reverses), _Rules(rules), _Around(mesh) {}

  // Returns 1 and the width 0 if no arm is wider than half the mean length of bars.
  [[nodiscard]] HRESULT Run(double& width);

 private:
  using Edges = std::vector<ZEOQDPolyORMEdge*>;
  using Group = std::vector<ZEOQDPolyORMNode*>;

  void ClassifyNodes();
  void RunRing(int nbNodes);
  void RunBorderRing(int nbNodes);
  void GenerateGroupOfNodes(Group& group, const Group& candidates, std::size_t nbNodes);
  void MeasureTopologicalDetail(const Group& group, bool atBorder, int ring);
  // Returns the bars that leave the group.
  Edges GetEdges(const Group& group, bool atBorder) const;

  bool IsTunnel(const std::vector<Edges>& uncut, const Edges& cut) const;
  double ComputeInnerTunnelWidth(const Group& group, const std::vector<Edges>& uncut, const Edges& cut) const;
  bool IsBorderTunnel(const Group& group, const std::vector<Edges>& uncut, const std::vector<Edges>& cut);
  bool HasOppositeCuts(const ZEOQDPolyORMNode& first, const ZEOQDPolyORMNode& second,
                       const std::vector<Edges>& cut) const;
  bool IsClosedBeside(const Group& group, const std::vector<Edges>& uncut, const std::vector<Edges>& cut);
  static double ComputeBorderTunnelWidth(const std::vector<Edges>& cut);
  void CaptureNodesWithArm() const;
  void CaptureEdgeGroups(const Group& group, bool atBorder, int ring, const std::vector<Edges>& uncut,
                         const std::vector<Edges>& cut) const;

  ZEOQDPolyORMMesh& _Mesh;
  const ZEOTolerance& _Tolerance;
  const double _Iso;
  const bool _Reverses;
  const Rules _Rules;
  ZEOQDPolyORMEdgeComponents _Around;

  enum State : char { Other, Inner, Border };
  std::vector<char> _StateOf;       // by position of the node in the mesh
  std::vector<char> _IsVisited;     // by position of the node in the mesh
  std::vector<char> _IsBorderEdge;  // by number of the bar
  double _Threshold = 0.0;
  int _NbMeasured = 0;
  std::vector<double> _Widths;
  std::vector<const ZEOQDPolyORMNode*> _NodesWithArm;  // the first node of each group that forms an arm
};
