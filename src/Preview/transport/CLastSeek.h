#pragma once

#include "QtBased/DevUtils/CBaseTime.h"

// The last seek by a player's slider: whether nothing has happened since, and where in the source it went.
class CLastSeek {
 public:
  void setSeekedState(bool seeked) { m_seeked = seeked; }
  bool getSeekedState() const { return m_seeked; }
  void setSeekOperationTime(CBaseTime time) { m_target = time; }
  CBaseTime getSeekOperationTime() const { return m_target; }

 private:
  bool m_seeked = false;
  CBaseTime m_target;
};
