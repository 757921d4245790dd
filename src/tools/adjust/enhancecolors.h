// Twelve values for tone and colour at once: the options, and the operation.
#pragma once

#include "tools/actions/dlgconvertpanel.h"
#include "views/edit/bitmapprocesses.h"

// The values as the user sets them. Most have a gentler effect near zero.
std::unique_ptr<BitmapProcessBase> createEnhanceProcess(const ProcessParams &params);
DlgConvertPanel *createEnhanceOptions();
