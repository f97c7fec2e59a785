/*
 * Probes once, in the constructor, which decoders can be used, then picks the default among them;
 * later choices of a decoder are checked against these flags.
 */
#include "QtBased/AppConfigure/CHardwareInfo.h"

#include "KavroBased/service/Guard.h"
#include "platform/FrameHelpers.h"

CHardwareInfo* CHardwareInfo::GetInstance() {
  static CHardwareInfo instance;
  return &instance;
}

CHardwareInfo::CHardwareInfo() {
  CheckEnableIntelSDK();
  CheckEnableCoreAVC();
  CheckEnableDtvDvd();
  // Comes after the probes, whose flags it reads.
  InitDefaultH264Decoder();
}

void CHardwareInfo::CheckEnableIntelSDK() { m_bIntelSDK = can_use_intel_decoder(); }

void CHardwareInfo::CheckEnableDtvDvd() { m_bDtvDVDDec = can_use_dtvdvd_decoder(); }

void CHardwareInfo::CheckEnableCoreAVC() {
  // Cleared first, so that an exception found there afterwards comes from this probe.
  GetKavroException()->Clear();
  m_bCoreAVCDec = Guard(false, can_use_coreavc_decoder);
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
  // Ids in order of preference; 4 is always usable, so the loop finds one. 8 and 16 become the
  // default only through SetDefaultDecoder.
  for (const int id : {1, 2, 4})
    if (EnableH264Decoder(id)) {
      m_iDefaultDecoder = id;
      return;
    }
}
