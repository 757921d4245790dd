// One result of a batch run: what is planned, how it gets its name, and what became of it. Any thread.
#pragma once

#include "core/myfileattribute.h"
#include "image/zovfileinfo.h"
#include "tools/convert/engine/outputnaming.h"

#include <QDateTime>
#include <QStringList>

#include <atomic>
#include <functional>
#include <memory>

struct ConvertOutcome {
    enum Kind {
        Saved,
        ReplacedInput, // saved in its place
        InputCopied,   // since the result is larger
        InputKept,     // the same, where the copy would be the input itself
        SkippedExisting,
        ReadOnlyOriginal,
        OriginalStays, // since the result has less than it
        Failed,
        // Never reported
        NameTaken,
        Stopped,
    };

    ConvertOutcome(Kind kind = Saved)
        : kind(kind)
    {
    }
    static ConvertOutcome of(int status);

    bool operator==(Kind other) const { return kind == other; }
    bool operator!=(Kind other) const { return kind != other; }
    bool hasFile() const { return kind <= InputKept; }

    Kind kind;
    int status = ZOV_OK; // the library's, when it failed
};

Q_DECLARE_METATYPE(ConvertOutcome)

// What the results of one input have in common.
struct ConvertInput {
    QString path;
    int index;
    qint64 size;
    QDateTime changed;
    MyFileAttribute attributes; // before it was read
    std::atomic<int> openItems;
    std::atomic<bool> whole;    // all that it shows is in a result elsewhere
    std::atomic<uint> losses{}; // Loss::Flag: what none of the results holds
    bool spared = false;        // a result would have had its name
    QStringList results;        // saved; under the thread's stateMutex
};

struct ConvertItem {
    static constexpr int allPages = -1;

    std::shared_ptr<ConvertInput> input;
    std::shared_ptr<const ZovFileInfo> info; // as the file has it; null when nobody has asked yet
    int page;                                // from 0, or allPages
    int pageCount;
    int format;
    OutputNaming::Name name;
    bool writes = false; // until all is done for it
};

// Writes the picture into one file.
using WritePicture = std::function<ConvertOutcome(const QString &path, const platform::WriteAs &as)>;

// Gives the result its name. NameTaken: that one needs another.
ConvertOutcome writeResult(const ConvertSettings &settings, const ConvertItem &item, const WritePicture &write);
// One format makes three grids of a colour picture, and none of the files has the name that was chosen.
QStringList filesOfResult(const QString &path);
