/*
 * Checks the parts of a menu page: how elements keep their size limits, carry children and
 * entrances along and return to their home, and how thumbnails and backgrounds copy content
 * between objects. Such content is a set of values plus a picture file belonging to the object, so
 * a copy needs a file of its own, and a failed copy must leave both as they were.
 */
#include <sys/resource.h>

#include <QRandomGenerator>
#include <csignal>

#include "ProjectData/menu/CRZMenuBGFrame.h"
#include "ProjectData/menu/CRZMenuThumbnail.h"
#include "src/Project.h"

namespace {

TEST(MenuElem, StaysWithinItsZoomLimits) {
  const struct {
    int original, asked, given;
  } cases[] = {{100, 500, 400}, {100, 20, 25}, {100, 300, 300}, {10, 2, 2}, {0, 50, 0}};
  for (const auto& c : cases) {
    CRZMenuVisibleElem elem;
    elem.SetElemOrgRect({0, 0, c.original, c.original});
    elem.SetElemRect({5, 6, c.asked, c.asked});
    EXPECT_EQ(elem.GetElemRect(), QRect(5, 6, c.given, c.given)) << c.original << ' ' << c.asked;
  }
}

TEST(MenuElem, TakesItsChildrenAlong) {
  CRZMenuVisibleElem elem;
  elem.SetHome({100, 100, 100, 50});
  auto* child = new CRZMenuVisibleElem;
  child->SetHome({110, 110, 20, 10});
  elem.AddChildItem(child);
  EXPECT_EQ(child->Parent(), &elem);
  elem.SetElemPos({0, 200});
  // The child lies 10, 10 from its parent's corner, and keeps that distance when the parent moves
  // to 0, 200.
  EXPECT_EQ(child->GetElemRect(), QRect(10, 210, 20, 10));
  elem.ZoomElem(2, 1);  // the child keeps its shape
  // The distance follows each factor, 20 across and 10 down, but the size grows by 2 both ways to
  // stay in shape.
  EXPECT_EQ(child->GetElemRect(), QRect(20, 210, 40, 20));
  elem.resetDefault();
  EXPECT_EQ(elem.GetElemRect(), QRect(100, 100, 100, 50));
}

TEST(MenuElem, MovesTogetherWithItsEntrance) {
  CRZMenuVisibleElem elem;
  DiscPattern::Entry entry;
  entry.how = e_MoveIn;
  entry.start = 25;
  entry.end = 50;
  // The two rectangles are given by their edges, from 60 to 160 and 20 to 80 for the end, hence
  // 100 x 60.
  entry.move = {{-160, 20, -60, 80}, {60, 20, 160, 80}, {}};
  elem.SetEntrance(entry);
  EXPECT_EQ(elem.GetElemRect(), QRect(60, 20, 100, 60));
  elem.SetElemPos({70, 50});
  // The move from 60, 20 to 70, 50 adds 10 and 30 to both ends of the path, so the start goes from
  // -160, 20 to -150, 50 and the lower edge of the end from 80 to 110.
  EXPECT_EQ(elem.GetElemStartRect(), QRect(-150, 50, 100, 60));
  EXPECT_EQ(elem.GetMoveinAction().to.b, 110);
  elem.resetDefault();
  EXPECT_EQ(elem.GetElemStartRect(), QRect(-160, 20, 100, 60));
}

TEST(MenuThumbnail, ACopyOutlivesWhatItWasMadeOf) {
  auto original = std::make_unique<CRZMenuThumbnail>();
  original->SetThumbnailType(CRZMenuThumbnail::e_VideoFrame);
  original->SetThumbnailPicPath(original->GetTmpPicFilePath());
  SavePicture(QImage(3, 2, QImage::Format_RGB32), original->GetTmpPicFilePath());
  const std::unique_ptr<CRZMenuThumbnail> copy(original->Clone());
  // The original takes its file along, so the copy can show the picture only from its own.
  original.reset();
  EXPECT_EQ(QImage(copy->GetThumbnailPicPath()).size(), QSize(3, 2));
}

TEST(MenuBackground, GivesBackWhatTheTemplateShows) {
  CRZMenuBGFrame page;
  SavePicture(QImage(3, 2, QImage::Format_RGB32), page.GetSourceViewPicPath());
  page.SetDefaultTitle("title.qvl", 45);
  // The title lasts 45 s, but a background starts out with 30 s at most.
  EXPECT_EQ(page.GetTrimEndPoint(), 30);
  {
    const std::unique_ptr<CRZMenuBGFrame> edited(page.Clone());
    edited->SetBGMode(CRZMenuBGFrame::e_OwnPicture);
    edited->SetSourceFilePath("mine.png");
    SavePicture(QImage(720, 540, QImage::Format_RGB32), edited->GetTmpPicFilePath());
    page.SetMenuBGFramInfo(edited.get());
    EXPECT_EQ(QImage(page.GetViewPicFilePath()).size(), QSize(720, 540));
    // The reset happens on the edited copy, so the page gets the template's content back only
    // through the next call.
    edited->resetDefault();
    page.SetMenuBGFramInfo(edited.get());
  }
  EXPECT_EQ(page.GetSourceFilePath(), "title.qvl");
  EXPECT_EQ(QImage(page.GetViewPicFilePath()).size(), QSize(3, 2));

  page.SetEditable(false);
  EXPECT_THROW(page.SetMenuBGFramInfo(std::make_unique<CRZMenuBGFrame>().get()), CBaseException);
  EXPECT_EQ(page.GetSourceFilePath(), "title.qvl");
}

// A limit on the size of files stands in for a full disk.
TEST(MenuContent, StaysWhatItIsWhenThereIsNoRoomForAnother) {
  QImage small(3, 2, QImage::Format_RGB32), large(400, 300, QImage::Format_RGB32);
  small.fill(Qt::red);
  // Noise hardly shrinks when it is packed: 400 x 300 pixels of 3 bytes are 360000, far above the
  // limit set below, while the small picture stays under it.
  for (int y = 0; y < 300; ++y)
    for (int x = 0; x < 400; ++x) large.setPixel(x, y, QRandomGenerator::global()->generate());

  CRZMenuBGFrame frame, otherFrame;
  CRZMenuThumbnail thumbnail, otherThumbnail;
  const auto show = [](auto& content, const QImage& picture, const QString& source) {
    SavePicture(picture, content.GetTmpPicFilePath());
    // One function serves both types, and only the background has SetBGMode.
    if constexpr (requires { content.SetBGMode({}); }) {
      content.SetBGMode(CRZMenuBGFrame::e_VideoFrame);
      content.SetSourceFilePath(source);
    } else {
      content.SetThumbnailType(CRZMenuThumbnail::e_VideoFrame);
      content.SetThumbnailFilePath(source);
    }
  };
  show(frame, small, "old");
  show(thumbnail, small, "old");
  show(otherFrame, large, "new");
  show(otherThumbnail, large, "new");

  ::signal(SIGXFSZ, SIG_IGN);
  // With the signal ignored, a write past the limit fails with an error instead of ending the
  // process.
  rlimit before;
  ::getrlimit(RLIMIT_FSIZE, &before);
  // Only the soft limit is lowered. The hard one stays, as without privileges it could not be
  // raised again.
  const rlimit full{10000, before.rlim_max};
  ::setrlimit(RLIMIT_FSIZE, &full);
  EXPECT_THROW(frame.SetMenuBGFramInfo(&otherFrame), CBaseException);
  EXPECT_THROW(thumbnail.SetThumbnailInfo(&otherThumbnail), CBaseException);
  ::setrlimit(RLIMIT_FSIZE, &before);
  // The name of the source and the picture belong together, so neither may have changed when the
  // picture could not be written.
  EXPECT_EQ(frame.GetSourceFilePath(), "old");
  EXPECT_EQ(thumbnail.GetThumbnailFilePath(), "old");
  EXPECT_EQ(QImage(frame.GetTmpPicFilePath()), small);
  EXPECT_EQ(QImage(thumbnail.GetTmpPicFilePath()), small);

  // The same call works once there is room, so the failed one did no harm to either side.
  frame.SetMenuBGFramInfo(&otherFrame);
  EXPECT_EQ(frame.GetSourceFilePath(), "new");
  EXPECT_EQ(QImage(frame.GetTmpPicFilePath()), large);
}

}  // namespace
