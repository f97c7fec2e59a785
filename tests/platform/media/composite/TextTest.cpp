#include <gtest/gtest.h>

#include <QFontMetrics>

#include "platform/IAVComposite.h"
#include "platform/media/filters/Painting.h"

using namespace AVBased;

namespace {

// The renderer is another interface of the source, so the source is declared first.
struct Text {
  Owned<IAVSource> source{
      Manager().CreateSource("SimpleHTMLTextImporter://", nullptr, nullptr, nullptr, nullptr, nullptr)};
  ISimpleHTMLRender* renderer = static_cast<ISimpleHTMLRender*>(source->GetInterface("ISimpleHTMLRender"));

  // Rewinds before each read, so one Text can draw any number of snippets. Callers don't release
  // the picture and are done with it before they draw again.
  IRawVideoFrame* Draw(const std::string& snippet) const {
    EXPECT_TRUE(renderer->SetHTMLText(snippet.c_str())) << snippet;
    IRawAudioFrame* audio = nullptr;
    IRawVideoFrame* video = nullptr;
    source->Seek(0);
    EXPECT_TRUE(source->ReadFrame(&audio, &video, nullptr, dtEither));
    return video;
  }
};

// The colour is written alpha first: #80FF2010 is an alpha of 128 with red 255, green 32 and blue
// 16.
std::string Font(const std::string& text, const std::string& attributes = "") {
  return "<font size=\"32\" color=\"#FF00FF00\" face=\"Liberation Sans\" " + attributes + ">" + text +
         "</font>";
}

// Adds up alpha and divides once at the end, so smooth edges count by their share: pixels of 128
// and 127 make one.
unsigned CountInk(IRawVideoFrame* frame) {
  unsigned width = 0, height = 0, ink = 0;
  frame->GetDimension(&width, &height);
  for (unsigned y = 0; y < height; ++y)
    for (unsigned x = 0; x < width; ++x) ink += ColourAt(frame, static_cast<int>(x), static_cast<int>(y)).a;
  return ink / 255;
}

}  // namespace

TEST(Text, IsAsLargeAsItsLinesAndStandsAsWritten) {
  const Text text;
  QFont font("Liberation Sans");
  font.setPixelSize(32);
  const QFontMetrics metrics(font);
  // Markup inside the tag is plain text, and only the last closing tag ends it. A break at the
  // very end opens an empty line, which makes three, and the carriage return adds no width.
  const struct {
    const char *text, *widest;
    int lines;
  } cases[] = {
      {"Holiday", "Holiday", 1},
      {"a < b & </b> > \"c\"", "a < b & </b> > \"c\"", 1},
      {"one\ntwo and more\r\n", "two and more", 3},
      {"x</font>y", "x</font>y", 1},
  };
  for (const auto& [content, widest, lines] : cases) {
    unsigned width = 0, height = 0;
    text.Draw(Font(content))->GetDimension(&width, &height);
    EXPECT_NEAR(width, metrics.horizontalAdvance(widest), 2) << content;
    EXPECT_EQ(height, static_cast<unsigned>(metrics.height() * lines)) << content;
  }
}

TEST(Text, HasItsColourStylesAndScripts) {
  const Text text;
  const unsigned plain = CountInk(text.Draw(Font("Summer")));
  EXPECT_GT(plain, 300u);
  EXPECT_GT(CountInk(text.Draw(Font("Summer", "fontstyle=\"bold \""))), plain * 5 / 4);
  EXPECT_GT(CountInk(text.Draw(Font("Summer", "fontstyle=\"underline strikeline \""))), plain + 200);
  EXPECT_GT(CountInk(text.Draw(Font("夏天"))), 500u);

  IRawVideoFrame* bar = text.Draw(
      "<font size=\"60\" color=\"#80FF2010\" face=\"Liberation Sans\" fontstyle=\"strikeline\">██</font>");
  // Letters and line painted one after the other would reach an alpha of 128 + 127 * 128 / 255,
  // about 192, where they cross. 128 means they are painted as one shape.
  const Colour middle = ColourAt(bar, 20, 30);
  EXPECT_LE(middle.DistanceTo({255, 32, 16, 128}), 2) << middle;  // also where the line crosses the letters
}

TEST(Text, NeedsItsTag) {
  const Text text;
  for (const char* wrong : {"", "plain", "<font size=\"3\">open", "<font size=\"3></font>"})
    EXPECT_FALSE(text.renderer->SetHTMLText(wrong)) << wrong;
  // An empty text within a proper tag is accepted, and the refusals before it leave the renderer
  // usable.
  EXPECT_EQ(CountInk(text.Draw(Font(""))), 0u);
}

TEST(Text, OnAFrameChangesWithItsSnippet) {
  const Owned<IVideoFilter> filter(Manager().CreateVideoFilter("VideoComposite"));
  auto* clips = static_cast<IAVComposite*>(filter->GetInterface("IAVComposite"));
  const tagClipInfo info;
  const int id = clips->AddClip("SimpleHTMLTextImporter://", &info);
  auto* renderer =
      static_cast<ISimpleHTMLRender*>(clips->GetClipSource(id)->GetInterface("ISimpleHTMLRender"));
  const auto show = [&](const char* snippet) {
    Frame frame = Paint(pfYUV420P, 100, 50, [](int, int) { return Colour{}; });
    renderer->SetHTMLText(snippet);
    // The snippet goes straight to the source, past the compositor, which has to be told to fetch
    // the picture again.
    clips->RefreshClip(id);
    filter->ProcessFrameInPlace(nullptr, 0, frame.get());
    return ColourAt(frame.get(), 20, 20);
  };
  EXPECT_LE(show(Font("██").c_str()).DistanceTo({0, 255, 0}), 4);
  EXPECT_LE(show("<font size=\"32\" color=\"#FFFF0000\" face=\"Liberation Sans\">██</font>")
                .DistanceTo({255, 0, 0}),
            4);
}
