#include "app/crashreport.h"

#include "core/product.h"
#include "platform/crash.h"

namespace {

// The reporter's command line, but for the dump's folder and id.
struct Reporter {
    QString programFolder, product, version, language, comments;
    QByteArray server, contact;
};

bool startReporter(const QString &dumpFolder, const QString &dumpId, void *context, bool)
{
    const auto *reporter = static_cast<const Reporter *>(context);
    const QString program = reporter->programFolder + "/Faultnote_x64";
    const QString system, uploadAllowed = "1";
    const QStringList arguments = { reporter->product, reporter->version, system, reporter->language, dumpFolder,
        dumpId, reporter->comments, uploadAllowed };
    qDebug("Starting %s in . directory", qPrintable(program));
    qDebug("  Arguments : %s", qPrintable(arguments.join(' ')));
    // Settings, which the reporter can't read by itself.
    qputenv("VISTORIA_REPORT_SERVER", reporter->server);
    qputenv("VISTORIA_REPORT_CONTACT", reporter->contact);
    return platform::startAfterCrash(program, arguments);
}

// Servers take the reports in the same place, unless the setting names another.
QByteArray reportAddress()
{
    QUrl server = product::address(product::ReportServer);
    if (!server.isEmpty() && server.path().length() <= 1)
        server.setPath("/upload.php");
    return server.toEncoded();
}

} // namespace

void setupCrashReporting(const QString &dumpFolder, const QString &product, const QString &version,
    const QString &language, const QString &comments)
{
    // Never freed: a crash may come as late as the destructors of statics.
    static auto *reporter = new Reporter{ QCoreApplication::applicationDirPath(), product, version, language, comments,
        reportAddress(), product::address(product::Email).path().toUtf8() };
    platform::installCrashHandler(dumpFolder, startReporter, reporter);
}
