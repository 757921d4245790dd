// The process-wide records that the settings dialog edits. GUI thread.
#pragma once

class QSettings;

// Writes them and syncs the store, whose status then tells whether it worked.
void saveSettingsRecords(QSettings &store);
