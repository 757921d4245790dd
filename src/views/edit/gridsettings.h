// One grid of lines over the shown image, and its stored form. A plain value.
#pragma once

#include <QColor>
#include <QMetaType>
#include <QString>

struct GridSettings {
    enum Mode { NoLines = 0, Spacing = 1, Divisions = 2 };
    enum LabelStyle { NoLabels = 0, CellNames = 1, NumbersAndLetters = 2 };

    // Anything unreadable gives the default grid.
    static GridSettings fromByteArray(const QByteArray &bytes);
    QByteArray toByteArray() const;

    QString name;
    bool square = false;
    // "Horizontal" is the direction in which the lines follow each other: they divide the width.
    int horizontalMode = Spacing;
    int horizontalSpacing = 40;
    int horizontalDivisions = 10;
    int horizontalOffset = 0;
    int verticalMode = Spacing;
    int verticalSpacing = 40;
    int verticalDivisions = 10;
    int verticalOffset = 0;
    bool spacingInImagePixels = false; // never stored
    bool xorLines = false;             // never stored
    bool useSubdivisions = false;
    int subdivisions = 5;
    int thickness = 1;
    QColor color = QColor(255, 0, 0);
    int labelStyle = NoLabels;
};

// Fills the grid from the settings and returns it.
GridSettings &loadDefaultGrid(GridSettings &grid);

Q_DECLARE_METATYPE(GridSettings)
