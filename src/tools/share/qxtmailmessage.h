// A mail with attachments, and its form on the wire. A plain value.
#pragma once

#include <QStringList>

struct QxtMailAttachment {
    QString name;
    QByteArray contentType;
    QByteArray content;
};

struct QxtMailMessage {
    // A multipart message of short ASCII lines, none of which begins with a dot.
    QByteArray rfc2822() const;

    // Addresses may have the form "Name <address>".
    QString sender;
    QStringList recipients;
    QString subject;
    QString body;
    QList<QxtMailAttachment> attachments;
};

// Commas and semicolons outside quotes separate.
QStringList splitMailAddresses(const QString &typed);

// The address alone, without anything that could end a command or a header.
QByteArray bareMailAddress(const QString &address);
