#include "settings/pages/dlgsettingsformat.h"

#include "core/appsettings.h"
#include "core/settingshelper.h"
#include "image/loadoptions.h"
#include "ui_dlgsettingsformat.h"

#include <QDialogButtonBox>

// An empty list stands for all formats.
static const char formatsKey[] = "General/formats";

static bool isMostUsed(const QString &shortName)
{
    return QStringList{ "jpeg", "tiff", "png", "jpegxl", "jp2", "heic", "webp" }.contains(shortName);
}

// By extension; those without one follow, by description.
static QVector<ZOV_FORMAT_INFO> writableFormats()
{
    QVector<ZOV_FORMAT_INFO> formats;
    for (int index = 0; index < zovGetNumberOfFormats(); ++index) {
        ZOV_FORMAT_INFO info;
        if (zovFormatIsWritable(index) && zovDescribeFormat(index, &info) == 0)
            formats << info;
    }
    const auto key = [](const ZOV_FORMAT_INFO &info) {
        const bool unnamed = !info.defaultExtension[0];
        return std::pair(unnamed, std::string_view(unnamed ? info.description : info.defaultExtension));
    };
    std::stable_sort(formats.begin(), formats.end(), [&](const auto &a, const auto &b) { return key(a) < key(b); });
    return formats;
}

DlgSettingsFormat::DlgSettingsFormat(QWidget *parent)
    : DlgSettingsPanel(parent)
    , ui(new Ui::DlgSettingsFormat)
{
    ui->setupUi(this);
    ui->wReadSettings->init(true);
    ui->wWriteSettings->init(-1, true);
    connect(ui->pbSelect, &QPushButton::clicked, this, [this] { checkFormats([](const QString &) { return true; }); });
    connect(ui->pbClear, &QPushButton::clicked, this, [this] { checkFormats([](const QString &) { return false; }); });
    connect(ui->pbMost, &QPushButton::clicked, this, [this] { checkFormats(isMostUsed); });
}

DlgSettingsFormat::~DlgSettingsFormat() = default;

QString DlgSettingsFormat::title() const
{
    return QCoreApplication::translate("DlgSettings", "Formats");
}

void DlgSettingsFormat::checkFormats(const std::function<bool(const QString &)> &wanted)
{
    for (QTreeWidgetItemIterator item(ui->treeWidget); *item; ++item)
        (*item)->setCheckState(0, wanted((*item)->data(0, Qt::UserRole).toString()) ? Qt::Checked : Qt::Unchecked);
}

void DlgSettingsFormat::load()
{
    for (const ZOV_FORMAT_INFO &info : writableFormats()) {
        auto item = new QTreeWidgetItem(ui->treeWidget, QStringList{ info.description, info.defaultExtension });
        item->setData(0, Qt::UserRole, QString(info.shortName));
    }
    const QStringList chosen = AppSettings::instance()->settings().value(formatsKey).toStringList();
    checkFormats([&](const QString &name) { return chosen.isEmpty() || chosen.contains(name); });
    ui->treeWidget->resizeColumnToContents(0);
    ui->treeWidget->setColumnWidth(0, ui->treeWidget->columnWidth(0) + 2 * fontMetrics().height());

    ui->wReadSettings->setOptions(*LoadOptions::instance());
    ui->wWriteSettings->setOptions(LoadOptions::instance()->saveSettings);
    ui->cbMostUsed->setChecked(AppSettings::instance()->showMostUsedFormat);
}

void DlgSettingsFormat::store()
{
    QStringList chosen;
    for (QTreeWidgetItemIterator item(ui->treeWidget, QTreeWidgetItemIterator::Checked); *item; ++item)
        chosen << (*item)->data(0, Qt::UserRole).toString();
    if (chosen.size() == ui->treeWidget->topLevelItemCount())
        chosen.clear();
    AppSettings::instance()->settings().setValue(formatsKey, chosen);

    ui->wReadSettings->getOptions(*LoadOptions::instance());
    SaveSettings options = LoadOptions::instance()->saveSettings;
    ui->wWriteSettings->getOptions(options);
    LoadOptions::instance()->setSaveSettings(options);
    AppSettings::instance()->showMostUsedFormat = ui->cbMostUsed->isChecked();
}

void DlgSettingsFormat::execInDialog(QWidget *parent)
{
    QPointer<QDialog> dialog = new QDialog(parent);
    auto page = new DlgSettingsFormat;
    auto buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    connect(buttons, &QDialogButtonBox::clicked, dialog, &QDialog::accept);
    auto column = new QVBoxLayout(dialog);
    column->addWidget(page);
    column->addWidget(buttons);
    dialog->setWindowTitle(page->title());
    dialog->resize(960, 620); // all formats side by side
    restoreDialogSize(dialog, {});

    page->load();
    dialog->exec();
    if (dialog)
        page->store();
    delete dialog;
}

#include "moc_dlgsettingsformat.cpp"
