// The text that a tool puts beside a picture. Any thread.
#pragma once

#include <QString>

class ZovFileInfo;

// The information may be invalid. The description comes from a DescriptionFile.
QString expandCaption(
    const QString &templateText, const QString &path, const ZovFileInfo &info, const QString &description);
