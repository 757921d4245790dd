// The resources of program files, without running or loading them.
#pragma once

#include <QByteArray>
#include <QVector>

namespace platform {

struct ModuleResource {
    quint32 id = 0;  // 0 when it has a name
    QByteArray name; // Latin-1
    QByteArray data;
};

constexpr quint32 ModuleIcon = 3;
constexpr quint32 ModuleIconGroup = 14;

// The resources of one type, in the file's order, from 16-, 32- and 64-bit modules. Empty for anything else. The data
// are not copied: they last as long as the module's bytes.
QVector<ModuleResource> moduleResources(const QByteArray &module, quint32 type);

} // namespace platform
