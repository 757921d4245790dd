// The user's rules for side files that travel with a picture: sidecars, the JPEG beside a raw
// file, a raw developer's settings.
#pragma once

#include "core/jobsettings.h"

#include <QHash>
#include <QList>
#include <QMap>
#include <QPair>
#include <QSet>
#include <QStringList>

#include <functional>

class QSettings;

// first: "*", "{raw}" or an extension. second: ";"-separated suffixes, which may hold "{ext}".
using CompanionRule = QPair<QString, QString>;

class CompanionFiles : public SettingsRecord<CompanionFiles> {
public:
    void readSettings(QSettings &settings);
    void writeSettings(QSettings &settings) const;

    const QList<CompanionRule> &rules() const { return ruleList; }
    void setRules(const QList<CompanionRule> &rules);
    static QList<CompanionRule> defaultRules();

    // base + "." + suffix names a companion of base + "." + extension. For an empty extension:
    // every suffix of every rule.
    QStringList companionSuffixes(const QString &extension) const;
    QHash<QString, QStringList> extensionHash() const;
    bool isCompanionExtension(const QString &extension) const;

    bool useForDelete = false;
    bool useForOther = false; // copy, move, drag and rename; see CompanionFinder::followers()

private:
    QList<CompanionRule> ruleList;
    QMap<QString, QString> map;
    QSet<QString> extensions; // of all companions, in lower case
};

// Looks up many companions: cameras and programs don't agree on the case of names. Each folder is
// listed once, so keep it for one command only.
//
// A side file belongs to all pictures and films that it is named after, "a.jpg.xmp" to "a.jpg" alone, unless it says
// itself whose it is. It goes with the last of them, and one that goes earlier gets a copy.
class CompanionFinder {
public:
    // `unlisted` are files that the disk doesn't list, since they lie in an archive or have just been deleted.
    explicit CompanionFinder(const QStringList &unlisted = {});

    // The file's own spelling: this very name, else one that differs in case; empty when there is none.
    QString find(const QString &folder, const QString &name);
    // "a.jpg.xmp" is that of "a.jpg" where there is one, and else also that of "a.JPG".
    bool isNamedAfterOther(const QString &folder, const QString &companion, const QString &fileName);
    // The companions of a file that there are, each once.
    QStringList companions(const QString &folder, const QString &fileName);
    // The companions that go along when the file is copied, moved or gets another name, together with all
    // `chosenPaths`. The sidecars always do: they hold its edits and marks. One that is shared with a file that stays
    // is copied.
    QStringList followers(const QString &folder, const QString &fileName, const QSet<QString> &chosenPaths);
    // The backups of earlier versions. They follow a file that moves or gets another name, but stay where it is copied.
    QStringList backups(const QString &folder, const QString &fileName);
    // Whether one that it belongs to stays.
    bool isShared(const QString &path, const QSet<QString> &leavingPaths);
    bool belongsToAny(const QString &path, const QSet<QString> &pictures);
    // The pictures and films of the same base name, also the file itself.
    QStringList namesakes(const QString &folder, const QString &fileName);
    // Whether the sidecar of this picture or film is called after its base name, "a.xmp": that of the only raw
    // file of that name, else of a picture that is alone. Others would take each other's stars.
    bool ownsBaseName(const QString &folder, const QString &fileName);
    // The paths of the sidecars that a picture or film, one of those that leave, leaves behind, and that nobody else
    // uses. The next file of that name would take its stars.
    QStringList leftSidecars(const QString &gonePath, const QSet<QString> &leavingPaths);
    // What the disk has taken for its answers so far.
    qint64 listingMs() const { return spentMs; }

private:
    struct Listing {
        QMultiHash<QString, QString> byName, byBaseName; // both in lower case
        QMultiHash<QString, QString> byPicture;          // what names a picture; in lower case
        QHash<QString, QString> pictures;                // the other way round, as the side file spells them
        QHash<QString, QStringList> owners;              // see ownersByName()
        bool hasOwners = false;
    };

    const Listing &listingOf(const QString &folder);
    // The paths of the pictures and films that a file is named after
    QStringList ownersByName(const QString &path);
    // As a sidecar may name its only one, it is read when some of them leave, and others stay.
    QStringList ownersOf(const QString &path, const std::function<bool(const QString &path)> &leaves);
    static void addNamedPictures(const QString &folder, Listing &listing);

    QHash<QString, QStringList> unlisted; // by folder
    QHash<QString, Listing> folders;
    qint64 spentMs = 0;
};

// The sidecars that these pictures leave behind. The pictures may have gone already.
QStringList leftSidecars(const QStringList &gonePaths);

// The picture or film that other programs mean by a file's name: "a.jpg" by "a.jpg.xmp" and
// "a.jpg.supplemental-metadata.json", "a(1).jpg" by "a.jpg(1).json". `exists` is asked about names in lower case.
QString pictureNamedBy(const QString &sideFile, const std::function<bool(const QString &name)> &exists);

// What a companion is to be called when its file gets a new name. "a.jpg.xmp" belongs to "b.jpeg" as "b.jpeg.xmp".
QString companionNameFor(const QString &companion, const QString &oldFileName, const QString &newFileName);

// A property without a form, as an attribute or as an element. Parsing each packet would take too long.
QString plainXmpProperty(const QByteArray &packet, const QByteArray &name);

// By its name: it holds edits and marks of another file, and can't be shown by itself.
bool isSidecar(const QString &fileName);

// By its name.
bool isPictureOrFilm(const QString &fileName);

// By its name. A picture or film, also a raw photo that only other programs can read.
bool hasSideFiles(const QString &fileName);

// By its name and the user's rules: what goes with pictures and is none itself.
bool accompaniesPictures(const QString &fileName);
