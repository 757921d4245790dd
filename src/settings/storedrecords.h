// The process-wide records that the settings dialog edits. GUI thread.
#pragma once

class QSettings;

// Right after they have been loaded. From then on only what this run changes is written, since another instance
// may change the rest.
void rememberSettingsRecords();

// Writes them into the store and the store to the disk; false when it is not whole there.
bool saveSettingsRecords(QSettings &store);
