#include "tools/actions/dlgconvertpanel.h"

#include "moc_dlgconvertpanel.cpp"
