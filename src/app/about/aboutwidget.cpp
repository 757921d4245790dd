/*
 * Fills the About page in one pass while the widget is constructed: program and version,
 * addresses, image formats, plugins, and the text pages. The static helpers each fill one part
 * through the same Ui object and keep no state. Built-in pages come from the resources, while the
 * change log is a file beside the program that changelogHtml() turns into HTML with links.
 */
#include "app/about/aboutwidget.h"

#include "app/about/pluginlist.h"
#include "core/product.h"
#include "libzov/core/zov.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/text.h"
#include "ui_aboutwidget.h"

#include <QDesktopServices>
#include <QRegularExpression>

// A file that can't be opened gives an empty text, so its page is shown blank rather than as an
// error.
static QByteArray contentOf(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly | QIODevice::Text) ? file.readAll() : QByteArray();
}

static QString builtInPage(const QString &name)
{
    return QString::fromUtf8(contentOf(":/lumora/Resources/about/" + name));
}

static void fillIdentity(const Ui::AboutWidget &ui)
{
    ui.lPicture->setPixmap(QIcon(":/lumora/Resources/about_img.png").pixmap(ui.lPicture->maximumSize()));
    QFont large = ui.lName->font();
    large.setPointSize(16);
    large.setBold(true);
    ui.lName->setFont(large);
    ui.lName->setText(product::name);
    ui.lVersion->setText(
        QString("%1 %2-bit (%3) - Vellumkit %4")
            .arg(product::version, QString::number(QSysInfo::WordSize), platform::systemName(), ZOV_VERSION_TEXT));
    // __DATE__ pads a day below 10 with a second space, which simplified() takes out.
    ui.lDate->setText(QString(__DATE__).simplified());
    const QString store = AppSettings::instance()->settings().fileName();
    // The link target is URL-encoded and the visible text is the native path; both are escaped, as
    // a path may hold characters that mean something in HTML.
    ui.lSettings->setText(QString("<a style=\"text-decoration:none\" href=\"%1\">%2</a>")
                              .arg(QUrl::fromLocalFile(store).toString(QUrl::FullyEncoded).toHtmlEscaped(),
                                  platform::nativePath(store).toHtmlEscaped()));
}

static void fillAddresses(const Ui::AboutWidget &ui)
{
    const std::pair<QLabel *, product::Address> links[] = { { ui.lWebsite, product::Website },
        { ui.lForum, product::Forum }, { ui.lWiki, product::Wiki }, { ui.lEmail, product::Email } };
    for (const auto &[label, which] : links) {
        const QUrl url = product::address(which);
        // An unknown address takes its whole row away. For mail the path is the bare address,
        // without the scheme.
        if (url.isEmpty())
            ui.facts->removeRow(label);
        else
            label->setText('<' + (which == product::Email ? url.path() : url.toString(QUrl::FullyEncoded)) + '>');
    }

    // Hides a button that has no address and tells whether it has one. The slot copies the URL,
    // because it outlives this function.
    const auto offer = [](QToolButton *button, const QUrl &url) {
        button->setHidden(url.isEmpty());
        QObject::connect(button, &QToolButton::clicked, [url] { QDesktopServices::openUrl(url); });
        return !url.isEmpty();
    };
    // Called ahead of the condition so that both buttons are always set up; within it, && could
    // skip the second call. The row goes only when both addresses are missing. The button
    // tbTwitter opens the Bluesky address.
    const bool onBluesky = offer(ui.tbTwitter, product::address(product::Bluesky));
    if (!offer(ui.tbFacebook, product::address(product::Facebook)) && !onBluesky)
        ui.facts->removeRow(ui.social);
}

static void fillFormats(const Ui::AboutWidget &ui)
{
    const QString checkMark(QChar(0x2714));
    int readable = 0, writable = 0;
    QList<QTreeWidgetItem *> rows;
    for (int i = 0; i < zovGetNumberOfFormats(); ++i) {
        // Zeroed anew for each format, so that nothing is left from the one before.
        ZOV_FORMAT_INFO format = {};
        zovDescribeFormat(i, &format);
        const bool reads = format.status & ZOV_FORMAT_READABLE, writes = format.status & ZOV_FORMAT_WRITABLE;
        // A bool counts as 0 or 1; a format that does both is in both totals.
        readable += reads;
        writable += writes;
        rows.append(new QTreeWidgetItem(
            { format.description, format.extensions, reads ? checkMark : QString(), writes ? checkMark : QString() }));
    }
    ui.twFormats->addTopLevelItems(rows);
    ui.twFormats->sortByColumn(0, Qt::AscendingOrder);
    QHeaderView *header = ui.twFormats->header();
    header->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    // Lists of extensions can be very long, so this column starts at about 30 characters instead
    // of fitting its content.
    header->resizeSection(1, 30 * ui.twFormats->fontMetrics().averageCharWidth());
    header->setSectionResizeMode(2, QHeaderView::ResizeToContents);
    header->setSectionResizeMode(3, QHeaderView::Stretch);
    ui.lFormatInfo->setText(
        AboutWidget::tr("Formats in reading: %1 | Formats in writing: %2").arg(readable).arg(writable));
}

static void fillPlugins(const Ui::AboutWidget &ui)
{
    char buffer[ZOV_PATH_SIZE] = {};
    zovGetPluginFolder(buffer);
    const QString folder = QFile::decodeName(buffer);
    ui.lPluginInfo->setText(folder);
    // The item adds itself to the tree, which then owns it.
    for (const PluginEntry &plugin : listPlugins(folder))
        new QTreeWidgetItem(ui.twPlugins, { plugin.fileName, plugin.description, plugin.copyright });
    ui.twPlugins->sortByColumn(0, Qt::AscendingOrder);
    ui.twPlugins->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
}

QString changelogHtml(QString text, const QUrl &bugTracker, const QUrl &forum)
{
    // Has to come first: the later steps insert tags, which would be escaped as well.
    text.replace('<', "&lt;").replace('>', "&gt;").replace('"', "&quot;");
    // "Changelog 2.1" becomes a bold "2.1"; the word itself is left out.
    text.replace(QRegularExpression(R"(Changelog (\d\.[\d.]*))"), R"(<b>\1</b>)");
    if (!bugTracker.isEmpty()) {
        // The absolute path replaces any path of the tracker's address and keeps its host.
        const QString page = bugTracker.resolved(QUrl("/mantisbt/view.php")).toString(QUrl::FullyEncoded);
        // "1234: [" becomes a link to the page with ?id=1234, and the colon and bracket stay as
        // text.
        text.replace(QRegularExpression(R"((\d+): \[)"), "<a href=\"" + page + R"(?id=\1">\1</a>: [)");
    }
    if (!forum.isEmpty()) {
        // Escaped, so that the dots of the host name match only dots.
        const QString page = "://" + QRegularExpression::escape(forum.authority()) + R"(/viewtopic\.php\?)";
        // Topics (t=) match with http or https, posts (p=) with https. The whole address becomes
        // the target, and the reader sees "Forum".
        text.replace(
            QRegularExpression("(https?" + page + R"(t=\d+|https)" + page + R"(p=\d+))"), R"(<a href="\1">Forum</a>)");
    }
    // HTML would show a newline as a mere space.
    return text.replace('\n', "<br>");
}

AboutWidget::AboutWidget(QWidget *parent)
    : QWidget(parent)
{
    // Only the pointers are local; the widgets are children of this one and live on.
    Ui::AboutWidget ui;
    ui.setupUi(this);
    fillIdentity(ui);
    fillAddresses(ui);
    fillFormats(ui);
    fillPlugins(ui);

    ui.teCommandLine->setHtml(builtInPage("commandline.html"));
    ui.tbLicense->setHtml(builtInPage("license.html"));
    ui.tbCredits->setHtml(builtInPage("credits.html"));
    const QByteArray changes = contentOf(QCoreApplication::applicationDirPath() + "/WhatsNew.txt");
    ui.teWhatNew->setHtml(changelogHtml(
        platform::textFromLocal(changes), product::address(product::BugTracker), product::address(product::Forum)));
    for (const QTextBrowser *browser : { ui.tbLicense, ui.tbCredits, ui.teWhatNew })
        connect(browser, &QTextBrowser::anchorClicked, &QDesktopServices::openUrl);
}

#include "moc_aboutwidget.cpp"
