/*
 * Reads environment variables, counts processors and measures CPU and elapsed time. The timer
 * keeps the sums of finished intervals and adds the current one on request, so it can be read
 * while it runs. Starting it again after a stop continues the sums, until a reset clears them.
 */
#include "WQ2CLAMP/ZEOSystem.h"

#include <chrono>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <mutex>
#include <set>
#include <string>
#include <thread>

namespace {

double GetProcessTime() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

double GetClockTime() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

}  // namespace

const char* ZEOGetEnv(const char* name) {
  const char* value = std::getenv(name);
  if (!value) return nullptr;
  // The environment's own text becomes invalid if the variable is set again. These copies outlive even global objects.
  static std::mutex mutex;
  static std::set<std::string>& texts = *new std::set<std::string>;
  const std::lock_guard lock(mutex);
  // Nodes of a set don't move, so earlier pointers stay valid. Equal values share one copy.
  return texts.insert(value).first->c_str();
}

int ZEOThreads::GetProcessorsNumber() {
  const unsigned int count = std::thread::hardware_concurrency();
  // The library returns 0 if it can't determine the number.
  return count > 0 ? static_cast<int>(count) : 1;
}

void ZEOCGATimer::Start() {
  if (_running) return;
  _running = true;
  _cpuStart = GetProcessTime();
  _elapsedStart = GetClockTime();
}

void ZEOCGATimer::Stop() {
  // Both sums must be taken before the flag is cleared, or the current interval would be lost.
  _cpuSum = GetCPUTime();
  _elapsedSum = GetElapsedTime();
  _running = false;
}

void ZEOCGATimer::Reset() { *this = ZEOCGATimer(); }

double ZEOCGATimer::GetCPUTime() const { return _running ? _cpuSum + GetProcessTime() - _cpuStart : _cpuSum; }

double ZEOCGATimer::GetElapsedTime() const {
  return _running ? _elapsedSum + GetClockTime() - _elapsedStart : _elapsedSum;
}

// Only the variable's presence counts, so an empty value gives true too.
unsigned char ZEOKVXIsUnderTQB::IsUnderTQB() { return ZEOGetEnv("TQB_LOG_NAME") != nullptr; }

ZEOUnicodeString ZEOKVXIsUnderTQB::GetTQBName() { return ZEOGetEnv("TQB_LOG_NAME"); }

const char* ZEOKVXIsUnderTQB::DirectorySeparator() {
  return std::filesystem::path::preferred_separator == '/' ? "/" : "\\";
}
