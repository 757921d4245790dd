/*
 * Carries the metadata options between the form and the shared MyThumbSettings record. load() and
 * store() run the same bind(), once in each direction, so a field added there is both read and
 * written. bindExport() handles the keyword targets, whose on/off state is kept apart from the
 * choice itself. The colour labels are outside bind(): the constructor makes their rows with
 * addLabelRows(), and load() and store() walk labelEdits, where row i belongs to entry i + 1.
 */
#include "settings/pages/dlgsettingskeywords.h"

#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "ui_dlgsettingskeywords.h"
#include "widgets/commands/commandinfo.h"

constexpr int colorLabelCount = 9;

// In the order of codecByIndex().
static QStringList encodingNames()
{
    // The positions are Locale 0, the ISO names 1 to 16, Windows 17 to 25, UTF-8 26 and Apple
    // Roman 27. A name put in the middle would shift the later ones away from codecByIndex().
    QStringList names{ DlgSettingsKeywords::tr("Locale") };
    for (int part = 1; part <= 16; ++part)
        names << QString("ISO 8859-%1").arg(part);
    for (int page = 1250; page <= 1258; ++page)
        names << QString("Windows-%1").arg(page);
    return names << "UTF-8"
                 << "Apple Roman";
}

DlgSettingsKeywords::DlgSettingsKeywords(QWidget *parent)
    : DlgSettingsPanel(parent)
    , ui(new Ui::DlgSettingsKeywordsClass)
{
    ui->setupUi(this);
    addLabelRows();
    for (QComboBox *combo : { ui->cbCodec, ui->cbCodec_2, ui->cbCodec_3 })
        combo->addItems(encodingNames());
    enableWith(ui->cbXMPKeywordsImport, { ui->cbChangeUpdate });
    enableWith(ui->cbHierarchy, { ui->cbSlash, ui->cbBackSlash, ui->cbDoubleDot, ui->cbDot });
    // The IPTC box has no field in bind(); it follows the XMP box, also when load() changes that
    // one.
    connect(ui->cbXMPKeywordsImport, &QCheckBox::toggled, ui->cbIPTCKeywordsImport, &QCheckBox::setChecked);
}

DlgSettingsKeywords::~DlgSettingsKeywords() = default;

QString DlgSettingsKeywords::title() const
{
    return QCoreApplication::translate("DlgSettings", "Metadata");
}

void DlgSettingsKeywords::addLabelRows()
{
    for (int label = 1; label <= colorLabelCount; ++label) {
        auto icon = new QLabel;
        icon->setPixmap(namedIcon(QString("label%1.png").arg(label)).pixmap(16));
        // The label and the edits are made without a parent; the widget that holds the grid takes
        // them over.
        ui->labelGrid->addWidget(icon, label, 0);
        const auto addEdit = [&](const QString &name, int column) {
            auto edit = new QLineEdit;
            edit->setObjectName(name + QString::number(label));
            ui->labelGrid->addWidget(edit, label, column);
            return edit;
        };
        labelEdits.append({ addEdit("leLabel", 1), addEdit("leRead", 2), addEdit("leWrite", 3) });
    }
}

void DlgSettingsKeywords::bind(FormBinder form)
{
    using Options = MetadataUpdateOptions;
    MyThumbSettings &settings = *MyThumbSettings::instance();
    Options &options = settings.metadataOptions;
    form.field(ui->cbXMPRatingImport, options.xmpRatingImport);
    form.field(ui->cbXMPRatingExport, options.xmpRating);
    form.field(ui->cbXMPLabelImport, options.xmpLabelImport);
    form.field(ui->cbXMPLabelExport, options.xmpLabel);
    form.field(ui->cbXMPKeywordsImport, options.importKeywords);
    form.field(ui->cbImportFace, options.importFace);
    form.field(ui->cbChangeUpdate, options.updateFileChanged);
    form.field(ui->cbHierarchy, options.readHierarchical);
    form.field(ui->cbWriteHierarchy, options.writeHierarchical);
    form.field(ui->cbParent, options.applyParent);
    form.field(ui->cbXMPComment, options.xmpComment);
    // Each separator is one bit: slash and dot ticked together give 2 + 16 = 18.
    form.flags(
        options.characters, { { ui->cbSlash, 2 }, { ui->cbBackSlash, 4 }, { ui->cbDoubleDot, 8 }, { ui->cbDot, 16 } });
    bindExport(form, options);

    form.either(ui->rbXmp1, ui->rbXmp2, options.useFilenameXmp);
    form.field(ui->gbUpdateSidecar, options.updateSidecar);
    form.field(ui->cbSidecarRAW, options.sidecarFlags[Options::SidecarRaw]);
    form.field(ui->cbSidecarJPEG, options.sidecarFlags[Options::SidecarJpeg]);
    form.field(ui->cbSidecarPNG, options.sidecarFlags[Options::SidecarPng]);
    form.field(ui->cbSidecarVideo, options.sidecarFlags[Options::SidecarVideo]);
    form.field(ui->cbSidecarOther, options.sidecarFlags[Options::SidecarOther]);

    form.field(ui->cbCodec, settings.defaultCodec);
    form.field(ui->cbUtf8, settings.metadataOptions.utf8Save);
    form.field(ui->cbCodec_2, settings.commentCodec);
    form.field(ui->cbCodec_3, settings.exifCodec);
}

// The targets are remembered while the export is off, but must not show: OK would switch it on.
void DlgSettingsKeywords::bindExport(FormBinder form, MetadataUpdateOptions &options)
{
    // A local copy, so that showing both boxes cleared leaves exportFlags as it was.
    uint targets = options.exportKeywords ? options.exportFlags : 0;
    form.flags(targets,
        { { ui->cbXMPKeywordsExport, MetadataUpdateOptions::ExportXmp },
            { ui->cbIPTCKeywordsExport, MetadataUpdateOptions::ExportIptc } });
    if (form.isLoading())
        return;
    // With both boxes clear, the export goes off and exportFlags keeps the last targets. With one
    // ticked, it goes on and the new choice replaces them.
    options.exportKeywords = targets != 0;
    if (targets)
        options.exportFlags = targets;
}

void DlgSettingsKeywords::load()
{
    bind(FormBinder::Load);
    for (int i = 0; i < labelEdits.size(); ++i) {
        // If the record has fewer labels, value() gives a default entry instead of running out of
        // range.
        const MetadataUpdateEntry entry = MyThumbSettings::instance()->metadataOptions.colorLabels.value(i + 1);
        labelEdits[i].name->setText(entry.label.isEmpty() ? entry.name : entry.label);
        labelEdits[i].read->setText(entry.readValues.join(", "));
        labelEdits[i].write->setText(entry.writeValue);
    }
}

void DlgSettingsKeywords::store()
{
    bind(FormBinder::Store);
    QVector<MetadataUpdateEntry> &entries = MyThumbSettings::instance()->metadataOptions.colorLabels;
    // Rows without an entry in the record are skipped, as the list is not extended here. Entry 0
    // belongs to no row and stays as it is.
    for (int i = 0; i < labelEdits.size() && i + 1 < entries.size(); ++i) {
        // For a label without a name of its own, the edit shows entry.name. That differs from the
        // empty entry.label, so the label is set to empty again and the default is not saved as a
        // custom name.
        MetadataUpdateEntry &entry = entries[i + 1];
        // An empty name stands for the default one, in any language.
        if (const QString name = labelEdits[i].name->text(); name != entry.label)
            entry.label = name == entry.name ? QString() : name.simplified();
        // "red , dark  blue" becomes "red" and "dark blue": the split leaves the blanks around the
        // comma, and simplified() removes them and shortens inner runs to one.
        entry.readValues = labelEdits[i].read->text().split(',');
        for (QString &value : entry.readValues)
            value = value.simplified();
        entry.writeValue = labelEdits[i].write->text().simplified();
    }
}

#include "moc_dlgsettingskeywords.cpp"
