#pragma once

#include <string>
#include <utility>
#include <vector>

namespace AVBased {

// Names a movie and its streams inside a media file: protocol://path?key=value&key=value.
// A text that names an existing file is a path, whatever it holds. Otherwise the last "?" that
// key=value pairs follow ends the path.
class CSourceURL {
 public:
  explicit CSourceURL(const std::string& url);

  std::string GetURL() const;  // without pairs whose key or value is empty
  const std::string& GetFilePath() const { return path_; }
  const std::string& GetProtocol() const { return protocol_; }  // "" when none is given
  std::string GetParam(const std::string& key) const;           // "" when absent
  const std::vector<std::pair<std::string, std::string>>& GetParams() const { return params_; }  // in order
  void SetParam(const std::string& key, const std::string& value);

  // -2 when absent or empty, -1 for none.
  int GetMovieID() const;
  int GetVideoStreamID() const;
  int GetAudioStreamID() const;
  int GetSubtitleID() const;
  int GetSubtitleIndex() const;
  int GetAngle() const;
  void SetVideoStreamID(int id);  // -2 empties the pair
  void SetAudioStreamID(int id);

 private:
  int GetNumber(const char* key) const;
  void SetNumber(const char* key, int id);

  std::string protocol_, path_;
  std::vector<std::pair<std::string, std::string>> params_;
};

}  // namespace AVBased
