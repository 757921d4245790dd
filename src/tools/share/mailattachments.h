// Gets files ready for a mail: reduces, converts and packs them. The originals are only read. The sender holds it until
// the mail has gone.
#pragma once

#include "image/picturesource.h"
#include "image/savesettings.h"
#include "tools/share/qxtmailmessage.h"

#include <QSet>
#include <QTemporaryDir>

#include <atomic>

struct LongWork;

struct MailParameters {
    enum SizeChoice { Original, Large, Normal, Medium, Small, Custom };

    bool useDefaultClient = false;
    QString recipient;
    QString subject;
    QString text;
    int sizeChoice = Original;
    bool convertToJpeg = false;
    bool deleteMetadata = false;
    int width = 1024;
    int height = 768;
    int quality = 80;
    bool zip = false;
};

// The files that it writes last as long as it does.
class MailAttachments {
public:
    MailAttachments(const PictureSources &pictures, const MailParameters &parameters);

    // For a worker, as it reads the files. The rest is there afterwards.
    void prepare(LongWork &work);

    QStringList paths;
    QStringList names;  // one for each path, all different
    QStringList failed; // with any of these the mail would be incomplete
    // What the sender should know before it goes: a file name and the reason each
    QStringList reduced;
    QStringList uncleaned; // or the name alone where nobody knows what the file tells
    // Unless a mail program sends them.
    QList<QxtMailAttachment> contents;
    bool tooLarge = false;

private:
    void prepareMailAttachment(const PictureSource &picture);
    // A copy of the same format without metadata, or the file itself where none can be made.
    void attachCleaned(const QString &file);
    void attach(const QString &path, const QString &name);
    QString unusedName(const QString &name) const;
    void pack(const std::atomic<bool> &stop);
    void readContents();

    const PictureSources pictures;
    const MailParameters parameters;
    SaveSettings saveSettings;
    QTemporaryDir folder;
    QSet<QString> usedNames; // in lower case: the recipient's disk may not tell the difference
};
