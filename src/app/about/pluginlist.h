// What lies in the plug-in folder, for the About page.
#pragma once

#include <QString>
#include <QVector>

struct PluginEntry {
    QString fileName, description, copyright;
};

// The plug-ins that the image library has loaded, and the codecs that are known by name. Loads nothing.
QVector<PluginEntry> listPlugins(const QString &folder);
