// The add-ons and plug-ins that a server offers for this system, and those in the user's folders. Any thread.
#pragma once

#include <QStringList>
#include <QUrl>
#include <QVector>

struct AddOnEntry {
    bool isPlugIn = false; // lies in another folder
    QString name, description, version;
    QUrl package;      // empty when there is none for this system
    QByteArray sha256; // of the package; optional
};

QVector<AddOnEntry> parseCatalogue(const QByteArray &json);

// What comes from there is run later. So it has to be encrypted, unless it never leaves this machine.
bool isTrustedAddress(const QUrl &url);

QStringList readInstalledNames(const QString &folder);

// Unpacks it into the folder and records it there. Answers an error text.
QString installPackage(const AddOnEntry &entry, const QString &archive, const QString &folder);
