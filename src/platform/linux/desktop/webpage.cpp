#include "platform/webpage.h"

#include "platform/components.h"

#include <QElapsedTimer>
#include <QEventLoop>
#include <QFileInfo>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QNetworkReply>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>
#include <QUrl>

// A slow server may keep a page from ever being complete.
static const int patienceMs = 120000;
// But it says something by then.
static const int answerMs = 20000;

// Others take a picture of the page's first window only.
static QString webBrowser()
{
    const QString program = platform::findProgram(QString(), "firefox-esr");
    return program.isEmpty() ? platform::findProgram(QString(), "firefox") : program;
}

bool platform::canDrawWebPages()
{
    static const bool installed = !webBrowser().isEmpty();
    return installed;
}

// The browser shows the user of a page that can't be reached what is wrong, and never ends to tell us.
static bool isAnswered(const QUrl &address, const std::atomic<bool> &stop)
{
    if (address.isLocalFile())
        return QFileInfo::exists(address.toLocalFile());
    QNetworkAccessManager network;
    network.setProxy(QNetworkProxyFactory::systemProxyForQuery(QNetworkProxyQuery(address)).first());
    QNetworkRequest request(address);
    request.setTransferTimeout(answerMs);
    const std::unique_ptr<QNetworkReply> reply(network.get(request));
    QEventLoop loop;
    QObject::connect(reply.get(), &QNetworkReply::metaDataChanged, &loop, &QEventLoop::quit);
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, &loop, [&] {
        if (stop)
            loop.quit();
    });
    watch.start(100);
    loop.exec();
    // A page that is refused by name ("Not found") is a page, too.
    const auto error = reply->error();
    return !stop
        && (error == QNetworkReply::NoError || error == QNetworkReply::UnknownNetworkError
            || error >= QNetworkReply::ContentAccessDenied);
}

QImage platform::drawWebPage(const QUrl &address, int width, const std::atomic<bool> &stop)
{
    // A profile of its own: the user's may be open, and holds what no page needs.
    const QTemporaryDir folder;
    if (!folder.isValid() || !address.isValid() || !isAnswered(address, stop))
        return {};
    const QString picture = folder.filePath("page.png");
    QProcess browser;
    browser.setProgram(webBrowser());
    browser.setArguments({ "--headless", "--no-remote", "--profile", folder.path(),
        "--window-size=" + QString::number(width), "--screenshot", picture, QString::fromLatin1(address.toEncoded()) });
    browser.setStandardInputFile(QProcess::nullDevice());
    browser.setStandardOutputFile(QProcess::nullDevice());
    browser.setStandardErrorFile(QProcess::nullDevice());
    platform::endWithParent(&browser);
    browser.start();
    QElapsedTimer time;
    for (time.start(); !browser.waitForFinished(100) && browser.state() != QProcess::NotRunning;) {
        if (!stop && !time.hasExpired(patienceMs))
            continue;
        browser.terminate();
        if (!browser.waitForFinished(3000))
            browser.kill();
        browser.waitForFinished();
        return {};
    }
    return QImage(picture);
}
