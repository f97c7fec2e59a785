#pragma once

// The keys of the product constants and the user's settings. Their texts stand in files: never change one.

// Product constants, in AppConfig (CAppFixedInfo). Addresses are empty where there is no such page.
inline constexpr char FIXED_INFO_APP_IDENTIFIER[] = "APP_IDENTIFIER";
inline constexpr char FIXED_INFO_PRODUCTNAME[] = "APPS_PRODUCT_NAME";
inline constexpr char FIXED_INFO_APPVERSION[] = "VERSION";
inline constexpr char FIXED_INFO_SDKVERSION[] = "SDK_VERSION";
inline constexpr char FIXED_INFO_IMPORTFILEFILTER[] = "PERMIT_FORMATS";  // for QFileDialog
inline constexpr char FIXED_INFO_SUPPORT_EMAIL[] = "APPS_EMAIL_URL";     // both without "mailto:"
inline constexpr char FIXED_INFO_URL_REPORT_BUG_EMAIL[] = "url_report_bug_email";
inline constexpr char FIXED_INFO_ONLINE_HELP_URL[] = "APPS_HELP_URL";
inline constexpr char FIXED_INFO_WELCOME_PAGE_URL[] = "APPS_WELCOME_PAGE";
inline constexpr char FIXED_INFO_HOMEPAGEURL[] = "APPS_PRODUCT_PAGE";
inline constexpr char FIXED_INFO_EVALUATE_PAGE_URL[] = "APPS_EVALUATE_PAGE_URL";
inline constexpr char FIXED_INFO_DVD_KNOWLEDGE_URL[] = "url_dvd_knowledge";
inline constexpr char FIXED_INFO_FREE_DVD_TEMPLATE_URL[] = "url_free_dvd_template";
inline constexpr char FIXED_INFO_INSTALL_PACKAGE_NAME[] = "InstallPackagePath/.";

inline constexpr char FIXED_INFO_DEFAULT_APP_LANGUAGE[] = "en_US";  // a value, not a key

// Settings (CAppVariableInfo): main window and start-up.
inline constexpr char STR_VARIABLECONFG_NAME_MAIN_WINDOW_MAXIMISE[] = "MainWindowMaximise";
inline constexpr char STR_VARIABLECONFG_NAME_MAINWIN_POS_X[] = "MainWindowPosX";
inline constexpr char STR_VARIABLECONFG_NAME_MAINWIN_POS_Y[] = "MainWindowPosY";
inline constexpr char STR_VARIABLECONFG_NAME_MAIN_WINDOW_LASTWIDTH[] = "MainWindowLastWidth";
inline constexpr char STR_VARIABLECONFG_NAME_MAIN_WINDOW_LASTHEIGHT[] = "MainWindowLastHeight";
inline constexpr char VARIABLE_INFO_CURSKIN_PATH[] = "CurSkinPath";
inline constexpr char VARIABLE_INFO_SKINS_STORE_PATH[] = "SkinsStorePath";
inline constexpr char VARIABLE_INFO_CURSKIN_NAME[] = "CurSkinName";
inline constexpr char VARIABLE_INFO_IMAGE_DIR_NAME[] = "ImageDirName";
inline constexpr char VARIABLE_INFO_MENURES_DIRNAME[] = "MenuResDirName";
inline constexpr char VARIABLE_INFO_LAST_LANGUAGE_NAME[] = "LastUseLanguage";

// Preferences.
inline constexpr char STR_APPVARINFO_CHAPTER_GENERATION_POLICY[] = "ChapterGenerationPolicy";
inline constexpr char STR_APPVARINFO_CHAPTER_GENERATION_COUNT[] = "ChapterGenerationCount";
inline constexpr char STR_APPVARINFO_NAME_MAX_RUN_PROGRESS_COUNT[] = "MaxRunProgressCount";
inline constexpr char STR_APPVARINFO_NAME_USE_CPU_CORE[] = "UseCPUCore";
inline constexpr char STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY[] = "TivoMediaAccessKey";

// Links in texts: six hexadecimal digits, without "#".
inline constexpr char VARIABLE_INFO_URL_COLOR[] = "URLColor";

// File dialogs.
inline constexpr char VARIABLE_INFO_IMPORTFILE_PATH[] = "ImportFilePath";
inline constexpr char VARIABLE_INFO_AUDIOREPLACEFILE_PATH[] = "AudioReplaceFilePath";
inline constexpr char VARIABLE_INFO_AUDIOFILE_FILTER[] = "AudioFileFilter";
inline constexpr char STR_VARIABLECONFG_NAME_IMAGE_IMPORT_Path[] = "ImageImportPath";
inline constexpr char VARIABLE_INFO_IMAGE_IMPORT_FILTER[] = "ImageImportFilter";
inline constexpr char VARIABLE_INFO_WATERMARK_FILTER[] = "WatermarkImportFilter";

// Menus.
inline constexpr char STR_VARIABLECONFG_NAME_NO_MENU[] = "NoMenu";
inline constexpr char STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO[] = "DVDFrameRatio";
inline constexpr char VARIABLE_INFO_ENABLE_INSTRUCTION_MENU[] = "EnableInstructionMenu";
inline constexpr char VARIABLE_INFO_ENABLE_CHAPTER_MENU[] = "EnableChapterMenu";
inline constexpr char VARIABLE_INFO_MENU_TEMPALTE_ID[] = "MenuTempalteID";

// Output.
inline constexpr char STR_APPVARINFO_DVD_OUTPUT_QUALITY[] = "DVDOutputQuality";
inline constexpr char VARIABLE_INFO_OUTPUTPATH[] = "OutputPath";
inline constexpr char STR_APPVARINFO_OUTPUT_ENABLE_DISC[] = "OutputEnableDisc";
inline constexpr char STR_APPVARINFO_OUTPUT_ENABLE_ISO[] = "OutputEnableISO";
inline constexpr char STR_APPVARINFO_OUTPUT_ENABLE_DVDFLODER[] = "OutputEnableDVDFloder";
inline constexpr char STR_APPVARINFO_OUTPUT_DVD_STANDARD[] = "OutputDVDStandard";
inline constexpr char STR_APPVARINFO_OUTPUT_AUDIO_CHANNELS[] = "OutputAudioChannels";
inline constexpr char STR_APPVARINFO_DVD_START_PLAY_POS[] = "DVDStatPlayPos";
inline constexpr char STR_APPVARINFO_DVD_PLAYBACK_MODE[] = "DVDPlaybackMode";
inline constexpr char STR_APPVARINFO_DVD_OPTIMIZE_MODE[] = "DVDOptimizeMode";
inline constexpr char STR_APPVARINFO_SELECT_DVD_ISO[] = "SelectDVDISOPath";
inline constexpr char STR_APPVARINFO_SELECT_DVD_FLODER[] = "SelectDVDFolderPath";

// Questions that can be silenced: the remembered answer, and whether to ask.
inline constexpr char STR_VARIABLECONFG_NAME_CONFIRM_CHANGE_MENU_TEMPLATE[] = "ConfirmChangeMenuStyle";
inline constexpr char STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CHANGE_MENU_TEMPLATE_MSGBOX[] =
    "ShowConfirmChangeMenuStyleMsgBox";
inline constexpr char STR_VARIABLECONFG_NAME_CONFIRM_SWITCH_DVDRATIO[] = "ConfirmSwitchDVDRatio";
inline constexpr char STR_VARIABLECONFG_NAME_SHOW_CONFIRM_SWITCH_DVDRATIO_MSGBOX[] =
    "ShowConfirmSwitchDVDRatioMsgBox";
inline constexpr char STR_VARIABLECONFG_NAME_CONFIRM_CLEAR_TITLES[] = "ConfirmClearTitles";
inline constexpr char STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CLEAR_TITLES_MSGBOX[] =
    "ShowConfirmClearTitlesMsgBox";
inline constexpr char STR_VARIABLECONFG_NAME_CONFIRM_REMOVE_SELECTED[] = "ConfirmRemoveSelected";
inline constexpr char STR_VARIABLECONFG_NAME_SHOW_CONFIRM_REMOVE_SELECTED_MSGBOX[] =
    "ShowConfirmRemoveSelectedMsgBox";
inline constexpr char STR_VARIABLECONFG_NAME_CONFIRM_CLOSE[] = "ConfirmClose";
inline constexpr char STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CLOSE_MSGBOX[] = "ShowConfirmCloseMsgBox";

// Known to the store alone.
inline constexpr char VARIABLE_INFO_H264DECODER_INDEX[] = "H264DecoderIndex";
inline constexpr char VARIABLE_INFO_USEAMDENC[] = "UseAMDEnc";
inline constexpr char VARIABLE_INFO_USECUDAENC[] = "UseCUDAEnc";
inline constexpr char VARIABLE_INFO_SNAPSHOTSAVEPATH[] = "SnapShotSavePath";
inline constexpr char VARIABLE_INFO_SAMPLEEXAMPLE_PATH[] = "SampleExamplePath";
inline constexpr char VARIABLE_INFO_VIDEOLIB_PATHS[] = "VideoLibPaths";
