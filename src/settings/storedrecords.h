// The process-wide records that the settings dialog edits. GUI thread.
#pragma once

class QSettings;

// Writes them into the store and the store to the disk; false when it is not whole there.
bool saveSettingsRecords(QSettings &store);
