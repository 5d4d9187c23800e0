// What happens to one item of the queue: it is checked, uploaded, and archived if its job asks for that.
#pragma once

#include "base/task.h"
#include "clio/queue/jobs.h"
#include "clio/upload/uploader.h"

namespace quorva::clio {

// Every failure is an outcome. One that may wait doesn't fail when only the way to Clio does. Throws Stopped,
// and the next start goes on from where that was.
ItemOutcome run_item(Uploader& uploader, const ClioUploadQueueItem& item, bool may_wait, const Run& run);

}  // namespace quorva::clio
