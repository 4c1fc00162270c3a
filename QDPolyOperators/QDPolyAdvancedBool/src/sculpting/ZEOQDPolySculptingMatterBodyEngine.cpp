#include "ZEOQDPolySculptingMatterBodyEngine.h"

using Engine = ZEOQDPolySculptingMatterBodyEngine;

Engine::ZEOQDPolySculptingMatterBodyEngine(ZEOBody& matterBody, ZEOGeoPolyFactory& factory,
                                           ZEOSoftwareConfiguration* configuration, ZEOKVXJournalList* journalToKeep,
                                           ZEOKVXJournalList* journalToRemove)
    : ZEOQDPolyBodyBasicEngine(factory, matterBody, configuration),
      _Journals{ZEORef<ZEOKVXJournalList>::Share(journalToKeep), ZEORef<ZEOKVXJournalList>::Share(journalToRemove)} {}

void Engine::SetCutVolume(ZEOBody* cutVolume, ZEOPolyBody* polyCutVolume) {
  _CutVolume = cutVolume;
  _PolyCutVolume = polyCutVolume;
}

void Engine::AddPartitioningBody(ZEOBody* body, ZEOKVXJournalList* journal, short orientation) {
  if (body) {
    _PartitioningBodies.Append(body);
    _PartitioningOrientations.Append(orientation);
  }
  if (journal) _PartitioningJournal = ZEORef<ZEOKVXJournalList>::Share(journal);
}

// Not built yet: a sculpting with matter bodies fails.
HRESULT Engine::Compute() { return E_FAIL; }
