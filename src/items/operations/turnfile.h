// Turns, flips and crops the file of a picture, with what its metadata and its sidecar say of places and orientation.
// Any thread.
#pragma once

#include "image/savesettings.h"
#include "items/operations/consent.h"
#include "items/operations/writtenfile.h"

#include <QRect>

// The user's settings, as they were when the command was given.
struct TurnOptions {
    explicit TurnOptions(bool backup);

    bool backup;
    bool keepDates;
    bool fromShown; // the turn starts from the picture as its orientation tag shows it
    bool byOrientationTag;
    bool losslessly;
    SaveSettings saveSettings;
};

// These three leave a file alone that is no JPEG file. `code` is one of the library's ZOV_JPEG_ transforms.
Written cropLosslessly(const QString &path, const QRect &area, const TurnOptions &options, Consent &consent);
Written transformLosslessly(const QString &path, int code, const TurnOptions &options, Consent &consent);
// By decoding the picture and saving it again.
Written turnBySaving(const QString &path, int angle, const TurnOptions &options, Consent &consent);
// In the best of these ways, or by the orientation tag alone if the user likes that.
Written turnFile(const QString &path, int angle, const TurnOptions &options, Consent &consent);

// About those of the losses (a Loss::Flag each) that concern what travels with a picture. No text: there is none.
Consent::Question questionOfMetadataLoss(uint losses);
