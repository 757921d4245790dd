#include "tools/metadata/iptc/dlgiptc.h"

#include "core/appsettings.h"
#include "core/knownformats.h"
#include "image/zovfrontend.h"
#include "items/model/itemmodel.h"
#include "items/operations/iptcjob.h"
#include "metadata/iptc/iptctemplate.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "tools/metadata/fields/iptceditors.h"
#include "tools/metadata/iptc/iptcdategroup.h"
#include "tools/metadata/templates/dlgiptctemplate.h"
#include "ui_dlgiptc.h"
#include "widgets/dlgmessage.h"
#include "widgets/fields/datefields.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"

#include <QMessageBox>
#include <QPushButton>
#include <QSettings>

constexpr int countryCodeDataset = 100;

DlgIptc::DlgIptc(QWidget *parent)
    : MetadataDialog("Iptc", parent)
    , ui(new Ui::DlgIptcClass)
{
    ui->setupUi(this);
    setControls({ ui->photo, ui->buttonBox, ui->pbLoad, ui->pbSave, ui->pbClear, ui->cbClearFields });
    connect(ui->pbLoadV1, &QPushButton::clicked, this, &DlgIptc::onLoadV1);
    connect(ui->cbMode, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &DlgIptc::onModeChanged);
    setupFields();
    setupOtherFields();
    setupKeywordSources();
}

DlgIptc::~DlgIptc() = default;

bool DlgIptc::execForTemplate(const QString &name)
{
    const QString folder = AppSettings::instance()->userDataFolder();
    const QString path
        = name.isEmpty() ? DlgIptcTemplate::getTemplate(this, folder, true, nullptr, false) : folder + name + ".iptc";
    if (path.isEmpty())
        return false;
    IptcFields saved;
    if (QFileInfo::exists(path) && !saved.loadTemplate(path)) {
        reportTemplate(path, false);
        return false;
    }
    readSettings(AppSettings::instance()->settings());
    ui->wPreview->hide();
    ui->tabWidget->removeTab(ui->tabWidget->indexOf(ui->tab_8));
    onModeChanged(IptcAndXmp);
    for (auto which : { QDialogButtonBox::Save, QDialogButtonBox::SaveAll })
        ui->buttonBox->button(which)->hide();
    showFields(saved);
    return execForTemplateFile(path);
}

void DlgIptc::readSettings(const QSettings &settings)
{
    ui->cbMode->setCurrentIndex(settings.value("Iptc/mode", IptcAndXmp).toInt());
    ui->cbListChoice->setCurrentIndex(settings.value("Iptc/keywordList", 0).toInt());
    ui->cbKeywordParent->setChecked(settings.value("Iptc/keywordParent", true).toBool());
    ui->cbOpenLastTab->setChecked(settings.value("Iptc/lastTab", false).toBool());
    if (ui->cbOpenLastTab->isChecked())
        ui->tabWidget->setCurrentIndex(settings.value("Iptc/lastTabIndex", 0).toInt());
    // What keeps texts is on each time, as in the XMP editor.
    const int flags
        = settings.value("Iptc/flags").toInt() | IptcWriteOptions::AddToLists | IptcWriteOptions::KeepWhereNewIsEmpty;
    ui->cbAdd->setChecked(flags & IptcWriteOptions::AddToLists);
    ui->cbKeep->setChecked(flags & IptcWriteOptions::KeepWhereNewIsEmpty);
    ui->cbReplace->setChecked(flags & IptcWriteOptions::OnlyWhereFileIsEmpty);
    loadKeywordTextFile(settings.value("Iptc/textFile").toString());
    QList<int> widths;
    for (const QVariant &width : settings.value("Iptc/catState").toList())
        widths.append(width.toInt());
    if (!widths.isEmpty())
        ui->cvKeywords->setColumnWidths(widths);
    defaultCountryCode = settings.value("Iptc/ccode").toString();
}

void DlgIptc::saveSettings(QSettings &settings)
{
    QSettings values(AppSettings::instance()->userDataFolder() + "iptc.ini", QSettings::IniFormat);
    for (const IptcEditBase *editor : qAsConst(editors))
        editor->saveSettings(values);

    settings.setValue("Iptc/mode", ui->cbMode->currentIndex());
    settings.setValue("Iptc/keywordList", ui->cbListChoice->currentIndex());
    settings.setValue("Iptc/keywordParent", ui->cbKeywordParent->isChecked());
    settings.setValue("Iptc/lastTab", ui->cbOpenLastTab->isChecked());
    settings.setValue("Iptc/lastTabIndex", ui->tabWidget->currentIndex());
    settings.setValue("Iptc/flags", mergeFlags());
    QVariantList widths;
    for (int width : ui->cvKeywords->columnWidths())
        widths.append(width);
    settings.setValue("Iptc/catState", widths);
}

void DlgIptc::setMultipleSelectionEnabled(bool enabled)
{
    ui->gbMultiple->setEnabled(enabled);
}

void DlgIptc::showEvent(QShowEvent *event)
{
    MetadataDialog::showEvent(event);
    AppSettings *settings = AppSettings::instance();
    if (ui->cbMode->currentIndex() < XmpOnly || (settings->showAgain & DlgMessage::XmpEditorIsBetter))
        return;
    settings->showAgain |= DlgMessage::XmpEditorIsBetter;
    QTimer::singleShot(0, this, [this] {
        showMessage(this, {}, tr("If you want to edit XMP metadata, please check the new 'Edit XMP' dialog. "),
            QMessageBox::Information);
    });
}

static IptcFields fieldsOfBlocks(const ZOV_METADATA_BLOCK *blocks, int mode)
{
    IptcFields fields;
    IptcRecord record;
    readIptcByMode(blocks, mode, &record);
    fields.fromRecord(&record, true);
    return fields;
}

bool DlgIptc::readFile(const QString &path)
{
    const EditedMetadata metadata = readIptcSource(path, ui->cbMode->currentIndex());
    return metadata.formatIndex >= 0 && readMetadata(metadata.blocks);
}

bool DlgIptc::readMetadata(const ZOV_METADATA_BLOCK *blocks)
{
    const int mode = ui->cbMode->currentIndex();
    IptcRecord record;
    readIptcByMode(blocks, mode, &record);
    if (mode == IptcAndXmp)
        takeXmpTexts(blocks, &record);
    fileFields.clear();
    fileFields.fromRecord(&record, true);
    return true;
}

bool DlgIptc::canWriteFile(const QString &path) const
{
    return canWriteEmbeddedMetadata(path) || isCameraRawFile(path);
}

void DlgIptc::showMetadata()
{
    showFields(fileFields);
    if (!fileFields.fields.contains(countryCodeDataset) && !defaultCountryCode.isEmpty()) {
        showCountry(defaultCountryCode);
        touched.insert(countryCodeDataset);
    }
}

void DlgIptc::clearFields()
{
    showFields({});
}

bool DlgIptc::checkRequired()
{
    if (!datesAreReadable(this) || !createdDate->checkDate(this) || !releasedDate->checkDate(this))
        return false;
    QList<FieldEditor *> all;
    for (IptcEditBase *editor : qAsConst(editors))
        all.append(editor);
    return requiredFieldsAreFilled(this, all);
}

int DlgIptc::mergeFlags() const
{
    return (ui->cbAdd->isChecked() ? IptcWriteOptions::AddToLists : 0)
        | (ui->cbKeep->isChecked() ? IptcWriteOptions::KeepWhereNewIsEmpty : 0)
        | (ui->cbReplace->isChecked() ? IptcWriteOptions::OnlyWhereFileIsEmpty : 0);
}

// What the user has changed, laid over what the photo holds by now. Of a list only the items that came and went.
static IptcFields changedFields(IptcFields current, const IptcFields &former, const IptcFields &edited)
{
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        QVariant value = edited.fields.value(dataset);
        const QStringList before = former.list(dataset), after = edited.list(dataset);
        if (after.join('\n') == before.join('\n'))
            continue;
        current.changed.insert(dataset);
        if (isIptcListDataset(dataset) && current.list(dataset) != before) {
            QStringList items = current.list(dataset);
            for (const QString &item : before + after)
                items.removeAll(item);
            for (const QString &item : after) {
                if (!before.contains(item) || current.list(dataset).contains(item))
                    items.append(item);
            }
            value = items;
        }
        if (value.isValid())
            current.fields.insert(dataset, value);
        else
            current.fields.remove(dataset);
    }
    return current;
}

bool DlgIptc::writeFiles(const ItemSelection &files, bool all)
{
    auto *model = qobject_cast<ItemModel *>(files.model());
    setIPTCStruct job;
    job.options.mode = ui->cbMode->currentIndex();
    job.options.keepDate = AppSettings::instance()->metaKeepDate;
    if (all) {
        job.fields = storeFields();
        job.options.flags = mergeFlags();
    } else if (hidesMetadata()) {
        job.fields = storeFields();
        job.options.flags = IptcWriteOptions::AddToLists | IptcWriteOptions::KeepWhereNewIsEmpty;
    } else {
        const EditedMetadata current = readIptcSource(files.filePath(0), job.options.mode);
        job.fields = changedFields(fieldsOfBlocks(current.blocks, job.options.mode), fileFields, storeFields());
    }
    const bool written = runIptcJob(this, model, files.rows(), job);
    model->updateCatalogCategoriesOfSelection(files);
    return written;
}

MetadataEdits::Change DlgIptc::pictureChange() const
{
    return [path = picturePath(), mode = ui->cbMode->currentIndex(), former = fileFields, edited = storeFields()](
               ZOV_METADATA_BLOCK **blocks) {
        return writeIptcToBitmap(path, blocks, changedFields(fieldsOfBlocks(*blocks, mode), former, edited), mode);
    };
}

void DlgIptc::loadTemplate()
{
    bool merge = false;
    const QPointer<DlgIptc> alive = this;
    const QString path
        = DlgIptcTemplate::getTemplate(this, AppSettings::instance()->userDataFolder(), false, &merge, false);
    if (!alive || path.isEmpty())
        return;
    IptcFields loaded = merge ? storeFields() : IptcFields();
    if (!loaded.loadTemplate(path))
        return reportTemplate(path, false);
    showFields(loaded);
    markChanged();
}

void DlgIptc::onLoadV1()
{
    const QPointer<DlgIptc> alive = this;
    const QString path
        = chooseOpenFile(this, QCoreApplication::translate("Misc", "Open Image"), {}, "IPTC Template Files (*.ipt)");
    if (!alive || path.isEmpty())
        return;
    IptcRecord record;
    if (!readIptcTemplateV1(path, &record))
        return reportTemplate(path, false);
    IptcFields loaded;
    loaded.fromRecord(&record, true);
    showFields(loaded);
    markChanged();
}

bool DlgIptc::saveTemplate(const QString &path)
{
    return saveIptcTemplate(storeFields(), path);
}

#include "moc_dlgiptc.cpp"
