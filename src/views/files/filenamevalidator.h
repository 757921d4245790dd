// Keeps an editor to what the file system can take, as one name or as a whole path.
#pragma once

#include <QValidator>

class FilenameValidator : public QValidator {
public:
    // The prefix is the folder that stands in front of the text; it counts for the length.
    explicit FilenameValidator(bool nameOnly, const QString &prefix = QString(), QObject *parent = nullptr);

    State validate(QString &text, int &position) const override;

    bool nameOnly;
    QString prefix;
};
