// The filter modules "*.8bf" below the user's folders. To find out what a module holds it has to be loaded.
#pragma once

#include <QByteArray>
#include <QStringList>
#include <QVector>

struct FilterPluginEntry {
    QString modulePath;
    QString category;
    QString name;
    QByteArray entryPoint;
};

// Folder by folder, the files of subfolders first. Modules that don't load or hold no filter are passed over.
// `unsafe` gets the paths of those that others could replace, which are never loaded.
QVector<FilterPluginEntry> scanFilterPlugins(const QStringList &folders, QStringList *unsafe);
