#include <QDir>

#include "ProjectMgr/CRZOutputMgr.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "platform/IProfile.h"
#include "src/Project.h"

namespace {

QVariant Setting(const char* key) { return CAppVariableInfo::GetInstance()->GetInfoValue(key); }
void Set(const char* key, const QVariant& value) {
  CAppVariableInfo::GetInstance()->SetInfoValue(key, value);
}

TEST(OutputSettings, BeginWithEverythingOnAndOutliveTheManager) {
  {
    CRZOutputMgr output;
    EXPECT_EQ(output.GetDVDCreateType(), e_CreateAll);
    EXPECT_EQ(output.GetOutputBitRate(), 6000);
    EXPECT_EQ(output.GetAudioChannels(), 2);
    EXPECT_EQ(output.GetDVDOuputFrameRatio(), e_Ratio16x9);
    EXPECT_TRUE(QDir(output.GetOutputPath()).exists());
    output.SetEnableISO(false);
    output.SetPlayBackMode(e_LoopSingleTitle);
    output.SetOutputPath(QDir::tempPath());
  }
  const CRZOutputMgr output;
  EXPECT_EQ(output.GetDVDCreateType(), e_CreateDiscAndFolder);
  EXPECT_EQ(output.GetPlayBackMode(), e_LoopSingleTitle);
  EXPECT_EQ(output.GetOutputPath(), QDir::tempPath());
}

TEST(OutputSettings, OutOfRangeFallBackForGood) {
  struct Case {
    const char* key;
    QVariant stored, used;
  };
  for (const Case& c : std::initializer_list<Case>{
           {STR_APPVARINFO_DVD_OUTPUT_QUALITY, 9000, 9000},
           {STR_APPVARINFO_DVD_OUTPUT_QUALITY, 9001, 6000},
           {STR_APPVARINFO_DVD_OUTPUT_QUALITY, 1999, 6000},
           {STR_APPVARINFO_OUTPUT_AUDIO_CHANNELS, 4, 2},
           {STR_APPVARINFO_OUTPUT_AUDIO_CHANNELS, 6, 6},
           {STR_APPVARINFO_DVD_PLAYBACK_MODE, 3, 3},
           {STR_APPVARINFO_DVD_PLAYBACK_MODE, 4, 0},
           {STR_APPVARINFO_DVD_START_PLAY_POS, -1, 0},
           {STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO, 2, 0},
           {VARIABLE_INFO_OUTPUTPATH, "/nowhere", CAppVariableInfo::GetInstance()->GetDefaultOutputPath()},
       }) {
    Set(c.key, c.stored);
    const CRZOutputMgr output;
    EXPECT_EQ(Setting(c.key), c.used) << c.key << " " << c.stored.toString().toStdString();
  }
}

TEST(OutputSettings, TargetsMakeACreateType) {
  CRZOutputMgr output;
  const DVDCreateType types[] = {e_CreateISOAndFolder, e_CreateFolder, e_CreateISO,
                                 e_CreateISOAndFolder, e_CreateDisc,   e_CreateDiscAndFolder,
                                 e_CreateDiscAndISO,   e_CreateAll};
  for (int flags = 0; flags < 8; ++flags) {
    output.SetEnableDisc(flags & 4);
    output.SetEnableISO(flags & 2);
    output.SetEnableDVDFloder(flags & 1);
    EXPECT_EQ(output.GetDVDCreateType(), types[flags]) << flags;
  }
}

}  // namespace
