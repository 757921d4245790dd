// What an embedded colour profile says of itself, in English. Any thread.
#pragma once

#include <QString>

#include <optional>

struct ZOV_METADATA_BLOCK;

struct IccProfileTexts {
    QString description, manufacturer, model, copyright;
};

// Nothing without a profile that can be opened.
std::optional<IccProfileTexts> readIccProfileTexts(const ZOV_METADATA_BLOCK *blocks);
