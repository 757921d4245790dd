// Starting a slideshow, and what its folders stand for. GUI thread.
#pragma once

#include "tools/slideshow/slideshowoptions.h"

class QWidget;

// The pictures in a folder and below it, by name; those of a folder come before those of its subfolders.
QStringList collectFolderImages(const QString &folder);
// Puts their pictures in the place of the folders. False when the user got tired of waiting for a large tree.
bool expandFolderEntries(SlideshowOptions &options);
// False when the file can't be read; the user has been told. The options then stay as they are.
bool openSlideshowFile(QWidget *parent, const QString &path, SlideshowOptions &options);
bool startSlideshowFile(QWidget *parent, const QString &path);
