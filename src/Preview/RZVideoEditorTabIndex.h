#pragma once

// The tab that the video editor shows.
enum RZVideoEditorTabIndex {
  e_TrimTab = 0,
  e_CropTab = 1,
  e_TextWatermarkTab = 2,
  e_ImageWatermarkTab = 3,
  e_EffectTab = 4,
  e_AudioTab = 5,
  e_NoTab = 64,
};

// What a drag of a watermark in a preview changes.
enum RZDragWatermarkType {
  e_DragWidth = 0,
  e_DragHeight = 2,
  e_DragPlace = 4,
  e_DragSize = 8,
  e_NoDrag = 32,
};
