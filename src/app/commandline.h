// What the arguments of a start ask for, and their way from a second instance to the first.
#pragma once

#include <QStringList>

#include <optional>

struct CommandLine {
    enum Request { StartUpView, Paths, Browse, FileList, Paste, Slideshow, Capture };

    // The first argument is the program's path. Looks at the file system and changes nothing.
    static CommandLine parse(const QStringList &arguments);

    Request request = StartUpView;
    // Browse, FileList, Slideshow: the option's path. Paths: the folder that ended the files, if one did.
    // Capture: the pattern of the file's name.
    QString path;
    QString listFolder;             // FileList: in which the command was given
    QStringList files;              // Paths: absolute, up to the first folder or missing path
    std::optional<QString> missing; // Paths, Slideshow: as it was typed
    bool captureWindow = false;     // Capture: the active window, not the desktop
    int layout = -1;
    bool english = false;
};

bool asksForCapture(const QStringList &arguments);

// The receiver has another current folder, and "|" separates: paths are sent in a form that survives both.
QByteArray encodeArguments(const QStringList &arguments);
QStringList decodeArguments(const QByteArray &message);
