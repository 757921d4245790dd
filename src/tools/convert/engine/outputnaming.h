// Gives each result of a batch run its path: folder, name with its running numbers, extension, and
// what becomes of a file that is there already. No result of a run takes the place of another one,
// nor of an input that may still have to be read. One object serves one run, on any thread.
#pragma once

#include "core/filenames.h"
#include "platform/writeas.h"
#include "tools/convert/engine/convertsettings.h"

#include <QHash>
#include <QMutex>
#include <QSet>

#include <functional>

class ZovFileInfo;

class OutputNaming {
public:
    // What a user can answer when a file is there already.
    enum Answer { Yes = 0, No = 2, AnotherName = 3, Cancel = 4, YesToAll = 5 };
    using Question = std::function<int(const QString &path)>;

    struct Source {
        int inputIndex;
        const ZovFileInfo &info;    // may be invalid when needsImageInfo() is false
        const ZovFileInfo &outcome; // the same with the size that the steps will give
        int format;
        bool holdsAllPages; // the result has every picture of the input
    };

    struct Name {
        enum Kind { New, Overwrites, Skipped, ReadOnly, Cancelled };

        Kind kind = New;
        QString path;
        platform::WriteAs as = platform::WriteAs::newFile();
        bool sparesInput = false; // which it would have replaced, but which has more than this result
        // Where the input's copy goes if it is smaller than the result.
        QString copyPath;
        platform::WriteAs copyAs = platform::WriteAs::newFile();
        QString stem;    // without the number that a taken name gets
        QString newCase; // the name that a replaced input gets afterwards; empty: it keeps its own
        int counter = 0;
    };

    OutputNaming(const ConvertSettings &settings, const Question &ask);

    // Whether the names depend on more than the inputs' paths, dates and sizes.
    bool needsImageInfo() const;
    // Also makes the folder.
    Name outputFileName(const Source &source);
    // When the name of a finished result was taken since it was planned, by another run or program, or its
    // file is no longer the one that was to be replaced.
    void settleTakenName(const QString &input, Name &name);

private:
    struct Target;

    bool replaces() const { return overwrite == ConvertSettings::Replace || overwrite == ConvertSettings::Ask; }
    QString inputRoot() const;
    QString outputFolder(const QString &inputFolder) const;
    void fillFromTemplate(const Source &source, const QString &input, Target &target);
    void keepEndingOfInput(const Source &source, const QString &input, Target &target);
    void tellFromNeighbour(const Source &source, const QString &input, Target &target);
    bool isNameOfInput(const QString &input, const QString &path);
    QString numberedByFolder(QString name, const QString &folder);
    void decide(const Source &source, const QString &input, const Target &target, Name &name);
    void follow(int answer, const platform::WriteAs &existing, const Target &target, Name &name);
    void reserve(const QString &input, const Target &target, Name &name);
    void reserveCopy(const QString &input, const Target &target, Name &name);

    QString fileAt(const QString &path);
    QString nextOfItsName(const Target &target);
    QString uniqueFileName(const QString &folder, const QString &baseName, const QString &extension);
    QString placeOf(const QString &path);
    QString realFolder(const QString &folder);
    void claim(const QString &path, int owner);
    bool isClaimed(const QString &path, int inputIndex);

    const ConvertSettings &settings;
    const Question ask;
    const QSet<QString> inputs;
    QMutex mutex; // for all below
    int overwrite;
    int namesBuilt = 0;
    QString root;
    QHash<QString, int> folderSequence; // the last number of "$" in each folder
    QHash<QString, int> lastSuffix;     // where uniqueFileName() goes on
    QHash<QString, QString> realFolders;
    QHash<QString, Spellings> listings;
    QSet<QString> namesakes;        // places that nextOfItsName() has given away
    QHash<QString, int> owners;     // by place: the input that is there, or what else claims it
    QHash<QString, int> inputNames; // how many inputs have this folder and base name, in lower case
};
