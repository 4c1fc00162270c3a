/*
 * Keeps one process-wide maker of visualization adapters. If none is installed, or the maker
 * returns null, callers get a default SKXVisuAdapterNHV.
 */
#include "skin_extrapolation/SKXDrawable.h"

#include <atomic>

namespace {

std::atomic<SKXVisuAdapterXXX::Maker> InstalledMaker = nullptr;

}  // namespace

void SKXVisuAdapterXXX::Set_SKXVisuAdapterMaker(Maker maker) { InstalledMaker = maker; }

std::unique_ptr<SKXVisuAdapterXXX> SKXVisuAdapterXXX::Make_SKXVisuAdapter() {
  const Maker maker = InstalledMaker;
  std::unique_ptr<SKXVisuAdapterXXX> adapter = maker ? maker() : nullptr;
  return adapter ? std::move(adapter) : std::make_unique<SKXVisuAdapterNHV>();
}
