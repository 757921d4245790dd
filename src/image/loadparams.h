// The options of one load: the library's record plus the switches of the front end. Plain values
// that any thread may copy; the constructors read the process-wide settings.
#pragma once

#include "libzov/core/zov.h"

#include <QByteArray>
#include <QString>

class LoadParams {
public:
    enum Flag {
        Viewing = 1,    // camera raw files as for viewing, not as for converting
        ConvertIcc = 2, // convert the pixels to the output profile while loading
    };

    // For any file: no camera raw mode, no conversion.
    LoadParams();
    // For any file; "forceIccConvert" adds ConvertIcc.
    explicit LoadParams(int flags);
    // For viewing this file. With an empty path only the switches are set.
    LoadParams(const QString &path, int formatIndex, uint flags);
    LoadParams(const LoadParams &other);
    LoadParams &operator=(const LoadParams &other);
    ~LoadParams();

    // What the viewer loads with: all information, the best icon, and the orientation tag reset.
    static LoadParams forViewer(const QString &path);
    // Turns the load into a quick one of a preview that fits the box.
    void requestPreview(int width, int height);

    static void setRawMode(const QString &path, int rawMode, ZOV_LOAD_PARAMS *record);

    ZOV_LOAD_PARAMS zovParams = {}; // its three profile paths are owned
    bool resetOrientationTag = false;
    bool mergeXmpSidecar = true;
    bool applyInteropProfile = false;
    bool applyOrientation = false;
};

struct ThumbLoadParams {
    LoadParams loadParams = LoadParams(QString(), -1, 0); // to be filled for a library load
    bool useGamma = false;
    double gamma = 0;
    bool useSharpen = false;
    int sharpen = 0;
    bool correctAspect = false; // make the pixels square when the two resolutions differ
    bool fullSize = false;      // never ask the library for a reduced load
};
