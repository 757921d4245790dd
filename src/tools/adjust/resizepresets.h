// What the dialogs for a new picture size and a new canvas size remember: their last state, the user's presets,
// and the presets of a text file.
#pragma once

#include <QByteArray>
#include <QColor>
#include <QList>
#include <QMetaType>
#include <QSizeF>

// The fields of the dialog.
struct ResizeState {
    enum Mode { Pixels, Percent, LongestSide, ShortestSide, Megapixels };

    // Stored presets hold these bytes. A canvas stores other options.
    QByteArray toByteArray(bool canvas) const;
    // Replaces what the bytes hold, which in old versions is not all. False, with nothing changed, for bytes
    // of another kind.
    bool read(const QByteArray &bytes, bool canvas);

    int mode = Pixels;
    double width = 0, height = 0; // in the mode's unit; the last three modes have only a width
    bool keepRatio = true;
    QSizeF printSize;                        // when it counts instead of the other size
    double resolution = 0;                   // 0: as it is
    int printUnit = -1, resolutionUnit = -1; // -1: as they are

    bool resample = true, gammaCorrect = false, sharpen = false;
    int sharpenAmount = 60;
    int filter = 0;

    int position = 4;
    QColor color = Qt::black;
};

// One line of the file: "800x600,SVGA", "50%" or, in inches, "4x6i".
struct ResizePresetLine {
    QString label;
    int width = 0, height = 0;
    int percent = 0;
    bool inches = false;
};
Q_DECLARE_METATYPE(ResizePresetLine)

// The user's own file, or else the one that comes with the program.
QList<ResizePresetLine> readResizePresets();
// What the line says, on top of the current state.
ResizeState presetLineToState(const ResizePresetLine &line, ResizeState current);
