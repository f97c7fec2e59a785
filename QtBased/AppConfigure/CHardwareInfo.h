#pragma once

// Which optional decoders and encoders this machine has: asked once a run. Decoders have ids, one at a time:
// 1 CUDA, 2 Intel, 4 built in (always there), 8 CoreAVC, 16 DtvDVD.
class CHardwareInfo {
 public:
  static CHardwareInfo* GetInstance();

  bool EnableUseCUDADec() const { return m_bCUDADec; }
  bool EnableUseCUDAEnc() const { return m_bCUDAEnc; }
  bool EnableUseAMDEnc() const { return m_bAMDEnc; }
  bool EnableUseCoreAVCDec() const { return m_bCoreAVCDec; }
  bool EnableUseDtvDVDDec() const { return m_bDtvDVDDec; }
  bool EnableUseIntelSDK() const { return m_bIntelSDK; }
  bool EnableH264Decoder(const int& id) const;

  int GetDefaultDecoder() const { return m_iDefaultDecoder; }
  void SetDefaultDecoder(const int& id);  // an unusable one changes nothing
  void InitDefaultH264Decoder();

  // Ask again. For the last two there is nobody to ask.
  void CheckEnableIntelSDK();
  void CheckEnableDtvDvd();
  void CheckEnableCoreAVC();  // a probe that fails means no, and is the last exception
  void CheckEnableCUDA() {}
  void CheckEnableAMD() {}

 private:
  CHardwareInfo();

  // Nothing on this system offers these three.
  static constexpr bool m_bCUDADec = false, m_bCUDAEnc = false, m_bAMDEnc = false;
  bool m_bCoreAVCDec = false;
  bool m_bDtvDVDDec = false;
  bool m_bIntelSDK = false;
  int m_iDefaultDecoder = 4;
};
