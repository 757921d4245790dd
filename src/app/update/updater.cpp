/*
 * Downloads text files from a server to learn whether a newer version of a product exists.
 * Constructing an Updater already starts the first request; each finished download goes to the
 * read method handed to request(), and the general file may lead to a second download. Every path
 * ends in checked() or failed(), and either of these schedules the object's deletion.
 */
#include "app/update/updater.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>

#include <array>

static const QByteArray versionKey = QByteArrayLiteral("version=");

QUrl serverUrl(const QUrl &server, const QString &name)
{
    QUrl url = server.adjusted(QUrl::StripTrailingSlash);
    // A bare root path keeps its slash when trailing slashes are stripped, so it is dropped here:
    // "/" gives "/name" and not "//name", while "/files/" gives "/files/name".
    url.setPath((url.path() == "/" ? QString() : url.path()) + '/' + name);
    return url;
}

bool Updater::isDue(const QDate &lastCheck, int frequency, const QDate &today)
{
    const int days = frequency == 1 ? 1 : frequency == 2 ? 7 : 31;
    return frequency != 0 && (!lastCheck.isValid() || lastCheck.addDays(days) < today);
}

bool Updater::isNewer(const QByteArray &version, const QByteArray &than)
{
    // Missing or non-numeric parts count as 0, and the arrays compare from left to right as
    // numbers: 2.10 becomes {2, 10, 0} and is newer than 2.9.5.
    const auto numbers = [](const QByteArray &text) {
        const QByteArrayList parts = text.split('.');
        return std::array{ parts.value(0).toInt(), parts.value(1).toInt(), parts.value(2).toInt() };
    };
    return numbers(version) > numbers(than);
}

Updater::Updater(const QUrl &server, const QByteArray &product, const QByteArray &version, QObject *parent)
    : QObject(parent)
    , network(new QNetworkAccessManager(this))
    , server(server)
    , product(product)
    , version(version.split(' ').first())
{
    connect(this, &Updater::checked, this, &QObject::deleteLater);
    connect(this, &Updater::failed, this, &QObject::deleteLater);
    request("update.txt", &Updater::readGeneralFile);
}

void Updater::request(const QString &name, void (Updater::*handle)(const QByteArrayList &))
{
    constexpr qint64 largestFile = 4 << 20;
    QNetworkRequest request(serverUrl(server, name));
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::NoLessSafeRedirectPolicy);
    request.setTransferTimeout();
    QNetworkReply *reply = network->get(request);
    // Aborting makes the reply finish with an error, so an oversized file ends in failed() and is
    // never parsed.
    connect(reply, &QNetworkReply::downloadProgress, reply, [reply](qint64 received) {
        if (received > largestFile)
            reply->abort();
    });
    connect(reply, &QNetworkReply::finished, this, [this, reply, handle] {
        if (reply->error() != QNetworkReply::NoError)
            emit failed(reply->errorString());
        else
            (this->*handle)(reply->readAll().replace("\r\n", "\n").split('\n'));
    });
}

void Updater::readGeneralFile(const QByteArrayList &lines)
{
    const QByteArray heading = '[' + product + ']';
    // The line right after the heading is taken as the version line, so a heading on the last line
    // is ignored.
    for (int i = 0; i + 1 < lines.size(); ++i) {
        if (lines[i].startsWith(heading) && isNewer(lines[i + 1].mid(versionKey.size()), version))
            return request(QString::fromUtf8(product).toLower() + "_update.txt", &Updater::readProductFile);
    }
    emit checked({}, {});
}

void Updater::readProductFile(const QByteArrayList &lines)
{
    QString newVersion;
    QStringList changelog;
    bool inHeader = true;
    for (const QByteArray &line : lines) {
        if (!inHeader)
            changelog.append(QString::fromUtf8(line));
        else if (line.startsWith("--"))
            inHeader = false;
        else if (line.startsWith(versionKey) && isNewer(line.mid(versionKey.size()), version))
            newVersion = QString::fromUtf8(line.mid(versionKey.size()));
    }
    emit checked(newVersion, changelog);
}

#include "moc_updater.cpp"
