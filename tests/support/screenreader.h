// Lets the toolkit believe that a screen reader runs, as it reports nothing otherwise.
#pragma once

namespace testing {

void startScreenReader();

} // namespace testing
