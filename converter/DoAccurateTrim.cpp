/*
 * Carries out a trim task with the manager's trim component in a fixed order: Trim gets the task,
 * the profile is completed from the source, and only then is the output opened and written. A step
 * that reports failure throws.
 */
#include "converter/CAVConverterSubProcess.h"
#include "converter/OutputParameters.h"

namespace AVBased {

void CAVConverterSubProcess::DoAccurateTrim() {
  const Owned<IAccurateTrim> trim(manager_->CreateAccurateTrim(NotNull(task_.dest)));
  if (!trim) Throw(e_General, "can not create accurate trim manager");
  if (!trim->Trim(&task_)) Throw(e_General, "DoAccurateTrim error.");
  CompleteProfile(task_.profile, OpenTaskSource(manager_, task_), Making::Trim);
  if (!trim->Open()) Throw(e_General, "AccurateTrim Open to file error.");
  if (!trim->Write(&task_)) Throw(e_General, "AccurateTrim Write file error.");
}

}  // namespace AVBased
