#pragma once

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <sstream>
#include <string>

namespace support {

// A record that is damaged in its file, loaded, and restored again. All functions return how many times it was
// accepted.
class DamagedRecord {
 public:
  // Both functions get the path of the file. `load` returns whether it accepts the record.
  DamagedRecord(const std::function<void(const char*)>& write, std::function<bool(const char*)> load)
      : _load(std::move(load)) {
    write(_path.c_str());
    _file.open(_path, std::ios::in | std::ios::out | std::ios::binary);
    _sound = (std::ostringstream() << _file.rdbuf()).str();
  }
  ~DamagedRecord() { std::filesystem::remove(_path); }

  int Load() { return _load(_path.c_str()); }

  int LoadWithEachByteChanged() {
    int nbAccepted = 0;
    for (std::size_t position = 0; position < _sound.size(); ++position) {
      nbAccepted += LoadWith(position, static_cast<char>(_sound[position] ^ (1 + _random() % 255)));
    }
    return nbAccepted;
  }

  // Writes this number to many positions, to damage counts and lengths.
  int LoadWithNumber(std::uint32_t number) {
    int nbAccepted = 0;
    for (std::size_t position = 0; position + sizeof number <= _sound.size(); position += 1 + _random() % 15) {
      nbAccepted += LoadWith(position, number);
    }
    return nbAccepted;
  }

  // Cuts the record to every length. Nothing is left of it afterwards.
  int LoadCut() {
    int nbAccepted = 0;
    for (std::size_t length = _sound.size(); length-- > 0;) {
      std::filesystem::resize_file(_path, length);
      nbAccepted += Load();
    }
    return nbAccepted;
  }

 private:
  template <class T>
  int LoadWith(std::size_t position, T bytes) {
    _file.seekp(position).write(reinterpret_cast<const char*>(&bytes), sizeof bytes).flush();
    const int isAccepted = Load();
    _file.seekp(position).write(&_sound[position], sizeof bytes).flush();
    return isAccepted;
  }

  const std::string _path = std::filesystem::temp_directory_path() / ("DamagedRecord." + std::to_string(::getpid()));
  const std::function<bool(const char*)> _load;
  std::fstream _file;
  std::string _sound;
  std::mt19937 _random{1};
};

}  // namespace support
