/*
 * Runs a disc project through a creator component and mirrors its status into the task's record
 * until it finishes, fails or is cancelled. After Start, the loop wakes about every 100 ms, copies
 * the status, answers the program's request and works out the times. A cancel goes through
 * CancelDisc, which may refuse it, and the loop then follows the disc to its end. A request to
 * pause throws.
 */
#include "KavroBased/System.h"
#include "KavroBased/service/Guard.h"
#include "converter/CAVConverterSubProcess.h"
#include "platform/IDVDCreator.h"
#include "platform/IProfile.h"
#include "platform/Owned.h"

namespace AVBased {

void CAVConverterSubProcess::DoDiscCreator() {
  ConvertTaskInfo* task = task_.info;
  const int type = NotNull(task_.profile->GetCustomParam())->GetInteger("DiscType");
  if (type != 1 && type != 2) Throw(e_General, "Unknown disc type");
  // Ending the creator waits for a disc that is being written.
  const Owned<IDVDCreator> creator(
      static_cast<IDVDCreator*>(manager_->CreateComponent(type == 1 ? "IDVDCreator" : "IBDCreator")));
  if (!creator) Throw(e_General, "can not create disc creator manager");
  if (!creator->Load(NotNull(task_.source))) Throw(e_General, "Load disc creator project file failed");
  if (Request() == tsCancelled) {
    task->percent = 100;
    SetState(tsFinished);
    return;
  }
  if (!creator->Start()) Throw(e_General, "Start disc creator task failed");

  const uint64_t start = KavroBased::KavroBased_GetTicks();
  uint64_t stageStart = start;
  bool refused = false;
  for (;; KavroBased::KavroBased_Sleep(100)) {
    // A copy, so that the whole round works with one set of values.
    const DiscStatus status = *creator->GetStatus();
    const TaskState request = Request();
    if (request == tsCancelled && !refused && CancelDisc(creator.get(), status)) return;
    refused = refused || request == tsCancelled;
    // Repeated in each round after a refusal. The flag also keeps CancelDisc from being called
    // again.
    if (refused) SetState(tsRunning);
    if (request == tsPaused) Throw(e_General, "Burn Prohibit Pause operator");

    const uint64_t now = KavroBased::KavroBased_GetTicks();
    // Must come before the record takes the new stage, for its old value is what shows the change.
    if (status.stage != task->stage) stageStart = now;
    task->stage = status.stage;
    task->subStage = status.subStage;
    task->error = status.error;
    task->percent = status.percent;
    if (status.state == tsFailed) {
      TellReason(GetKavroException()->GetExceptionMsg());  // which came with the status
      Throw(e_General, "Disc creator task failed");
    }
    if (status.state == tsFinished) {
      task->percent = 100;
      SetState(tsFinished);
      return;
    }
    task->elapsed = static_cast<double>(now - start) / 1000;
    if (status.percent > 0) {
      const double inStage = static_cast<double>(now - stageStart) / 1000;
      // At 25 percent after 30 seconds in this stage, 120 are expected in all, so 90 remain. At 0
      // percent the former estimate stays, which also avoids a division by zero.
      task->remaining = inStage * 100 / status.percent - inStage;
    }
  }
}

// A refusal doesn't end the task. The disc is written to its end anyway, and the program must see that in the
// record, or it would lose patience and kill the worker.
bool CAVConverterSubProcess::CancelDisc(IDVDCreator* creator, const DiscStatus& status) {
  // While the disc is being erased or burnt the request is refused outright; otherwise the creator
  // is asked, and it may refuse as well.
  const bool writing =
      status.stage == dsImage && (status.subStage == dssErasing || status.subStage == dssBurning);
  // Either throw becomes the false that the caller takes for a refusal.
  return Guard(false, [&] {
    if (writing) Throw(e_General, "Disc creator Prohibit Cancel operator");
    if (!creator->Cancel()) Throw(e_General, "Disc creator Cancel failed");
    SetState(tsCancelled);
    return true;
  });
}

}  // namespace AVBased
