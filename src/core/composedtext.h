// Texts to be compared with what somebody types.
#pragma once

#include <QString>

// Macs keep the dots of an "ü" in file names as a character of its own, which no keyboard gives.
inline QString composed(const QString &text)
{
    return text.normalized(QString::NormalizationForm_C);
}
