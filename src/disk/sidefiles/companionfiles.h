// The user's rules for side files that travel with a picture: sidecars, the JPEG beside a raw
// file, a raw developer's settings. One instance; changed on the GUI thread, read from any.
#pragma once

#include <QHash>
#include <QList>
#include <QMap>
#include <QMutex>
#include <QPair>
#include <QStringList>

class QSettings;

// first: "*", "{raw}" or an extension. second: ";"-separated suffixes, which may hold "{ext}".
using CompanionRule = QPair<QString, QString>;

class CompanionFiles {
public:
    static CompanionFiles *instance();

    void readSettings(QSettings &settings);
    void writeSettings(QSettings &settings) const;

    QList<CompanionRule> rules() const;
    void setRules(const QList<CompanionRule> &rules);
    static QList<CompanionRule> defaultRules();

    // base + "." + suffix names a companion of base + "." + extension. For an empty extension:
    // every suffix of every rule.
    QStringList companionSuffixes(const QString &extension) const;
    QHash<QString, QStringList> extensionHash() const;
    // (old suffix, new suffix) for a file whose extension changes. The "*" rules take no part.
    QList<QPair<QString, QString>> companionsOf(const QString &extension, const QString &newExtension) const;

    bool useForDelete = false;
    bool useForOther = false; // copy, move, drag and rename

private:
    void buildMap();
    QMap<QString, QString> extensionMap() const;

    mutable QMutex mutex;
    QList<CompanionRule> ruleList;
    QMap<QString, QString> map;
};

// Looks up many companions: cameras and programs don't agree on the case of names. Each folder is
// listed once, so keep it for one command only.
class CompanionFinder {
public:
    // The file's own spelling: this very name, else one that differs in case; empty when there is none.
    QString find(const QString &folder, const QString &name);

private:
    QHash<QString, QMultiHash<QString, QString>> folders;
};
