// What lies beside photos and goes on telling what was cleaned out of them: sidecars, texts in "descript.ion", backups.
// They count for a photo again, or go along with it. But a sidecar may hold a raw developer's edits, and a backup the
// only original, so they are named and left alone.
#pragma once

#include <QStringList>

#include <atomic>

class QWidget;

// `cleanFlags`: ZOV_CLEAN_... Reads the disk.
QStringList filesThatStillTell(const QStringList &cleanedPhotos, int cleanFlags, const std::atomic<bool> &stop);
// In one notice, if there are any. GUI thread.
void nameFilesThatStillTell(QWidget *parent, const QStringList &cleanedPhotos, int cleanFlags);
