// One check for a newer version: reads the server's general file and, when that announces one, the
// product's file with the change log. It reports once and then deletes itself. GUI thread.
#pragma once

#include <QDate>
#include <QObject>
#include <QUrl>

class QNetworkAccessManager;

class Updater : public QObject {
    Q_OBJECT

public:
    // frequency: 0 never, 1 daily, 2 weekly, else monthly. A check without a last one is always due.
    static bool isDue(const QDate &lastCheck, int frequency, const QDate &today = QDate::currentDate());
    // By the first three numbers.
    static bool isNewer(const QByteArray &version, const QByteArray &than);

    Updater(const QUrl &server, const QByteArray &product, const QByteArray &version, QObject *parent);

signals:
    // The version is empty when there is no newer one.
    void checked(const QString &version, const QStringList &changelog);
    void failed(const QString &reason);

private:
    void request(const QString &name, void (Updater::*handle)(const QByteArrayList &lines));
    void readGeneralFile(const QByteArrayList &lines);
    void readProductFile(const QByteArrayList &lines);

    QNetworkAccessManager *const network;
    const QUrl server;
    const QByteArray product, version;
};

// A file or page of the server.
QUrl serverUrl(const QUrl &server, const QString &name);
