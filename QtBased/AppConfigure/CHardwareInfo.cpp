#include "QtBased/AppConfigure/CHardwareInfo.h"

#include "platform/FrameHelpers.h"

CHardwareInfo* CHardwareInfo::GetInstance() {
  static CHardwareInfo instance;
  return &instance;
}

CHardwareInfo::CHardwareInfo()
    : m_bCoreAVCDec(can_use_coreavc_decoder()),
      m_bDtvDVDDec(can_use_dtvdvd_decoder()),
      m_bIntelSDK(can_use_intel_decoder()) {
  InitDefaultH264Decoder();
}

bool CHardwareInfo::EnableH264Decoder(const int& id) const {
  switch (id) {
    case 1:
      return m_bCUDADec;
    case 2:
      return m_bIntelSDK;
    case 4:
      return true;
    case 8:
      return m_bCoreAVCDec;
    case 16:
      return m_bDtvDVDDec;
    default:
      return false;
  }
}

void CHardwareInfo::SetDefaultDecoder(const int& id) {
  if (EnableH264Decoder(id)) m_iDefaultDecoder = id;
}

void CHardwareInfo::InitDefaultH264Decoder() {
  for (const int id : {1, 2, 4})
    if (EnableH264Decoder(id)) {
      m_iDefaultDecoder = id;
      return;
    }
}
