#include "platform/webpage.h"

#include "platform/components.h"

#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <QUrl>

// A slow server may keep a page from ever being complete.
static const int patienceMs = 120000;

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

QImage platform::drawWebPage(const QUrl &address, int width, const std::atomic<bool> &stop)
{
    // A profile of its own: the user's may be open, and holds what no page needs.
    const QTemporaryDir folder;
    if (!folder.isValid() || !address.isValid())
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
