// Standard input, output and errors: whoever starts a program may leave them closed.
#pragma once

namespace quorva {

// Puts /dev/null in the place of those that are closed. Otherwise the next file that is opened would get its
// number, and the log would be written into it. Called before anything is opened.
void open_standard_files();

}  // namespace quorva
