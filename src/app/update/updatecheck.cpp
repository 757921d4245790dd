#include "app/update/updatecheck.h"

#include "app/update/updater.h"
#include "core/policies.h"
#include "core/product.h"
#include "ui_dlgupdate.h"
#include "widgets/notice.h"

#include <QDesktopServices>
#include <QUrlQuery>

static const char lastCheckKey[] = "Start/lastCheck";

static QUrl downloadPage(const QString &newVersion)
{
    const QString locale = QLocale::system().name();
    const std::pair<const char *, QString> items[] = {
        { "app", "2" },
        { "lang", AppSettings::instance()->settings().value("Start/language", locale).toString() },
        { "loc", locale },
        { "version", product::version },
        { "nversion", newVersion },
        { "os", "0" },
        { "t", QString::number(QDateTime::currentSecsSinceEpoch()) },
        { "key", product::pageKey() },
    };
    QUrlQuery query;
    for (const auto &[key, value] : items)
        query.addQueryItem(key, QString::fromLatin1(QUrl::toPercentEncoding(value)));
    QUrl url = serverUrl(product::address(product::UpdateServer), "update.php");
    url.setScheme("https");
    url.setQuery(query);
    return url;
}

static void showMessage(QWidget *window, QMessageBox::Icon icon, const QString &text)
{
    showNotice(window, product::name, text, icon);
}

UpdateCheck::UpdateCheck(QWidget *window)
    : QObject(window)
    , window(window)
{
}

// Null while no server is set.
Updater *UpdateCheck::start()
{
    const QUrl server = product::address(product::UpdateServer);
    if (server.isEmpty())
        return nullptr;
    AppSettings::instance()->settings().setValue(lastCheckKey, QDate::currentDate());
    auto *updater = new Updater(server, product::name, product::version, this);
    connect(updater, &Updater::checked, this, &UpdateCheck::showUpdate);
    return updater;
}

void UpdateCheck::checkIfDue()
{
    if (Updater::isDue(AppSettings::instance()->settings().value(lastCheckKey).toDate(), updateCheckFrequency()))
        start();
}

void UpdateCheck::checkNow()
{
    const Updater *updater = start();
    if (!updater)
        return showMessage(window, QMessageBox::Information, tr("No update server is set."));
    connect(updater, &Updater::checked, this, [this](const QString &version) {
        if (version.isEmpty())
            showMessage(window, QMessageBox::Information, tr("Application is up to date."));
    });
    connect(updater, &Updater::failed, this, [this](const QString &reason) {
        showMessage(window, QMessageBox::Warning, tr("The update check failed.\n\n%1").arg(reason));
    });
}

void UpdateCheck::showUpdate(const QString &version, const QStringList &changelog)
{
    if (version.isEmpty())
        return;
    auto *dialog = new QDialog(window);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    Ui::DlgUpdate ui;
    ui.setupUi(dialog);
    ui.lCurVersion->setText(product::version);
    ui.lNewVersion->setText(version);

    QFont heading = ui.lwChangelog->font();
    heading.setBold(true);
    heading.setPointSize(heading.pointSize() + 2);
    for (const QString &line : changelog) {
        auto *item = new QListWidgetItem(line, ui.lwChangelog);
        if (line.startsWith("Changelog"))
            item->setFont(heading);
    }
    connect(ui.pbDownload, &QPushButton::clicked, [version] { QDesktopServices::openUrl(downloadPage(version)); });
    dialog->open();
}

#include "moc_updatecheck.cpp"
