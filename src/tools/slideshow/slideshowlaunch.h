// Starting a slideshow, and what its folders stand for. GUI thread.
#pragma once

#include "tools/slideshow/slideshowoptions.h"

class QWidget;

// Puts the pictures in a folder and below it in the folder's place, by name, and those of a folder before those of its
// subfolders. False when the user got tired of waiting for a large tree.
bool expandFolderEntries(SlideshowOptions &options);
// False when the file can't be read; the user has been told. The options then stay as they are.
bool openSlideshowFile(QWidget *parent, const QString &path, SlideshowOptions &options);
bool startSlideshowFile(const QString &path);
