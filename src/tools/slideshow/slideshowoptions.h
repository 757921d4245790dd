// All that makes up one slideshow: the dialog fills it in, files and settings store it, the window plays it.
// A plain value.
#pragma once

#include <QColor>
#include <QFont>
#include <QStringList>

class QSettings;

struct SlideshowOptions {
    bool randomOrder = false;
    bool loop = false;
    bool stretch = false; // enlarge small pictures
    bool titleBar = true;
    bool onTop = false;
    bool useEffects = false;
    QColor backgroundColor = Qt::black;
    double timer = 2; // seconds
    int winWidth = 640;
    int winHeight = 480;
    bool useTimer = true;
    bool fullScreen = true;
    bool cursorAutoHide = false;
    int opacity = 100;          // of the text and its box, in percent
    int effectDuration = 1000;  // milliseconds
    QList<int> effects = { 1 }; // see transitions.h
    QColor textBackColor = { 128, 128, 128 };
    bool useTextBackColor = false;
    QColor textColor = Qt::white;
    QFont font;
    bool showInfo = true;
    QString info = "{Filename}";
    int textPosition = 0; // row by row, from the top left to the bottom right
    // A folder stands for the pictures below it and ends with "/". A sound plays with the picture that follows it.
    QStringList files;
    QString audioFile;
};

// All but the files and the sound, in the group that the caller has opened.
void readSlideshowSettings(QSettings &settings, SlideshowOptions &options);
void writeSlideshowSettings(QSettings &settings, const SlideshowOptions &options);

// False when the file can't be opened or is no slideshow; the options then stay as they are. Else they keep what the
// file doesn't tell.
bool readSlideshowFile(const QString &path, SlideshowOptions &options);
// With relative paths, the show can be moved together with the files below its folder.
bool writeSlideshowFile(const QString &path, const SlideshowOptions &options, bool relativePaths);
