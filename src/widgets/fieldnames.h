// Names for the fields of all forms, which a screen reader would call after their box otherwise. GUI thread.
#pragma once

// For the application object, once: from then on a field gets the text of the label beside it when it is first shown.
void nameFieldsWhenShown();
