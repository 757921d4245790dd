// Forgets the recent files and folders, in the running program and in the settings. GUI thread.
#pragma once

class QSettings;

void purgeHistories(QSettings &store);
