#include "tools/metadata/xmp/editxmpwidget.h"

#include "core/appsettings.h"
#include "core/icons.h"
#include "metadata/writing/xmpfields.h"
#include "tools/metadata/fields/xmpeditors.h"
#include "tools/metadata/xmp/xmptemplate.h"
#include "ui_editxmpwidget.h"
#include "widgets/fields/typeddate.h"

#include <QSettings>

static QString fieldSettingsFile()
{
    return AppSettings::instance()->userDataFolder() + "Xmp.ini";
}

static bool isEmptyValue(const QVariant &value)
{
    return value.toStringList().join(QString()).isEmpty();
}

EditXMPWidget::EditXMPWidget(QWidget *parent)
    : QWidget(parent)
    , ui(new Ui::EditXMPWidget)
{
    ui->setupUi(this);
    for (QWidget *page : { ui->scrollAreaWidgetContents, ui->scrollAreaWidgetContents_2 }) {
        QPalette colors = palette();
        colors.setColor(QPalette::Window, colors.color(QPalette::Active, QPalette::Window).lighter(126));
        page->setPalette(colors);
        page->setAutoFillBackground(true);
    }
}

EditXMPWidget::~EditXMPWidget() = default;

void EditXMPWidget::buildFields(
    std::function<bool()> placeholders, std::function<QString(const QString &, const QString &)> expand)
{
    usePlaceholders = std::move(placeholders);
    expandPlaceholder = std::move(expand);
    loadIptcLibrary(keywordLibrary, AppSettings::instance()->userDataFolder() + "iptc_library.json");

    ui->wKeywords->setLabelHidden(true);
    const struct {
        XmpEditBase *editor;
        const char *key, *label;
    } fields[] = {
        { ui->wDocumentTitle, "dc.title", QT_TRANSLATE_NOOP("InfoIptc", "Document title") },
        { ui->wAuthor, "dc.creator", QT_TRANSLATE_NOOP("InfoIptc", "Author") },
        { ui->wAuthorTitle, "photoshop.AuthorsPosition", QT_TRANSLATE_NOOP("InfoIptc", "Authors position") },
        { ui->wDescription, "dc.description", QT_TRANSLATE_NOOP("InfoIptc", "Description") },
        { ui->wDescriptionWriter, "photoshop.CaptionWriter", QT_TRANSLATE_NOOP("InfoIptc", "Caption writer") },
        { ui->wCopyrightNotice, "dc.rights", QT_TRANSLATE_NOOP("InfoIptc", "Copyright Notice") },
        { ui->wCopyrightUrl, "xmpRights.WebStatement", QT_TRANSLATE_NOOP("InfoIptc", "Copyright info URL") },
        { ui->wUsageTerms, "xmpRights.UsageTerms", QT_TRANSLATE_NOOP("InfoIptc", "Copyright usage terms") },
        { ui->wKeywords, "dc.subject", QT_TRANSLATE_NOOP("InfoIptc", "Keywords") },
        { ui->wSubLocation, "Iptc4xmpCore.Location", QT_TRANSLATE_NOOP("InfoIptc", "Sublocation") },
        { ui->wCity, "photoshop.City", QT_TRANSLATE_NOOP("InfoIptc", "City") },
        { ui->wState, "photoshop.State", QT_TRANSLATE_NOOP("InfoIptc", "State") },
        { ui->wCountry, "photoshop.Country", QT_TRANSLATE_NOOP("InfoIptc", "Country") },
        { ui->wCountryCode, "Iptc4xmpCore.CountryCode", QT_TRANSLATE_NOOP("InfoIptc", "Country Code") },
        { ui->wCredit, "photoshop.Credit", QT_TRANSLATE_NOOP("InfoIptc", "Credit") },
        { ui->wSource, "photoshop.Source", QT_TRANSLATE_NOOP("InfoIptc", "Source") },
        { ui->wHeadline, "photoshop.Headline", QT_TRANSLATE_NOOP("InfoIptc", "Headline") },
        { ui->wInstructions, "photoshop.Instructions", QT_TRANSLATE_NOOP("InfoIptc", "Instructions") },
        { ui->wTransmissionRef, "photoshop.TransmissionReference",
            QT_TRANSLATE_NOOP("InfoIptc", "Transmission reference") },
        { ui->wAddress2, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrExtadr",
            QT_TRANSLATE_NOOP("InfoIptc", "Address") },
        { ui->wCity2, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCity", "City" },
        { ui->wState2, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrRegion", "State" },
        { ui->wZIP, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrPcode",
            QT_TRANSLATE_NOOP("InfoIptc", "ZIP code") },
        { ui->wCountry2, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCtry", "Country" },
        { ui->wTelephon, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiTelWork",
            QT_TRANSLATE_NOOP("InfoIptc", "Telephon number") },
        { ui->wEmails, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiEmailWork",
            QT_TRANSLATE_NOOP("InfoIptc", "Email") },
        { ui->wWebSite, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiUrlWork",
            QT_TRANSLATE_NOOP("InfoIptc", "Web site") },
        { ui->wSubjectCode, "Iptc4xmpCore.SubjectCode", QT_TRANSLATE_NOOP("InfoIptc", "Subject code") },
        { ui->wPerson, "Iptc4xmpExt.PersonInImage", QT_TRANSLATE_NOOP("InfoIptc", "Person in image") },
        { ui->wOrgaName, "Iptc4xmpExt.OrganisationInImageName",
            QT_TRANSLATE_NOOP("InfoIptc", "Name of organization represented") },
        { ui->wOrgaCode, "Iptc4xmpExt.OrganisationInImageCode",
            QT_TRANSLATE_NOOP("InfoIptc", "Code of organization represented") },
        { ui->wEvent, "Iptc4xmpExt.Event", QT_TRANSLATE_NOOP("InfoIptc", "Event") },
        { ui->wExtLocation, "Iptc4xmpExt.Sublocation", QT_TRANSLATE_NOOP("InfoIptc", "Location") },
        { ui->wExtState, "Iptc4xmpExt.ProvinceState", "State" },
        { ui->wExtCity, "Iptc4xmpExt.City", "City" },
        { ui->wExtCountry, "Iptc4xmpExt.CountryName", "Country" },
    };
    QSettings settings(fieldSettingsFile(), QSettings::IniFormat);
    for (const auto &field : fields)
        addField(field.editor, field.key, QCoreApplication::translate("InfoIptc", field.label), settings);
    for (int number = 1; number <= 10; ++number) {
        const QString name = QString::number(number);
        addField(findChild<XmpEditBase *>("wCustom" + name), "fwc.CustomField" + name,
            QCoreApplication::translate("InfoIptc", "Custom field") + ' ' + name, settings);
    }
    const QString hint = tr("(Use ; or , to separate the values)");
    ui->wAuthor->setHint(hint);
    ui->wPerson->setHint(hint);

    connectOtherFields();
    setValues({});
    QTimer::singleShot(0, ui->tabWidget, [this] { ui->tabWidget->setFocus(); });
}

void EditXMPWidget::addField(XmpEditBase *editor, const QString &key, const QString &label, QSettings &settings)
{
    editor->init(key, label, settings);
    editors.insert(key, editor);
    connect(editor, &XmpEditBase::hasChanged, this, &EditXMPWidget::hasChanged);
    connect(editor, &XmpEditBase::menuRequested, this, &EditXMPWidget::onMenuRequested);
}

void EditXMPWidget::connectOtherFields()
{
    connect(ui->wRating, &RatingWidget::ratingChanged, this, [this] { touch("xmp.Rating"); });
    connect(
        ui->cbCopyrightStatus, QOverload<int>::of(&QComboBox::activated), this, [this] { touch("xmpRights.Marked"); });
    connect(ui->cbUrgency, QOverload<int>::of(&QComboBox::activated), this, [this] { touch("photoshop.Urgency"); });
    connect(ui->leDateCreated, &QLineEdit::textEdited, this, [this] { touch("photoshop.DateCreated"); });
    setDateReader(ui->leDateCreated, xmpDateOf);
    leaveWheelToPage(ui->cbUrgency);
    leaveWheelToPage(ui->cbCopyrightStatus);
    ui->tbDateCreated->setIcon(namedIcon("arrow_right.png"));
    connect(ui->tbDateCreated, &QToolButton::clicked, this, &EditXMPWidget::showDateMenu);

    ui->cvKeywords->showCategories();
    connect(ui->cvKeywords, &QAbstractItemView::doubleClicked, this, [this](const QModelIndex &category) {
        for (const QString &keyword : ui->cvKeywords->keywordsOf(category, ui->cbParent->isChecked()))
            ui->wKeywords->appendItem(keyword);
    });
}

void EditXMPWidget::touch(const char *key)
{
    touched.insert(key);
    emit hasChanged(true);
}

void EditXMPWidget::setCompactMode()
{
    compact = true;
    ui->tabWidget->setTabPosition(QTabWidget::West);
    ui->label_4->setWordWrap(true);
    ui->tabWidget->removeTab(ui->tabWidget->indexOf(ui->tab_8)); // options for writing into files
    for (QWidget *part : QWidgetList{ ui->label_5, ui->lCreationDate, ui->label_6, ui->lModificationDate })
        part->hide();
}

void EditXMPWidget::setMultipleSelectionEnabled(bool enabled)
{
    ui->gbMultiple->setEnabled(enabled);
}

EditXMPWidget::Mode EditXMPWidget::mode() const
{
    return ui->cbMode->currentIndex() == XmpAndIptc ? XmpAndIptc : XmpOnly;
}

bool EditXMPWidget::addsKeywords() const
{
    return ui->cbAdd->isEnabled() && ui->cbAdd->isChecked();
}

bool EditXMPWidget::replacesOnlyEmpty() const
{
    return ui->cbReplace->isEnabled() && ui->cbReplace->isChecked();
}

// What a control can't show ("priority 9") comes back as it was, unless the user has chosen something else.
QVariantMap EditXMPWidget::otherValues() const
{
    static const char *const marked[] = { "", "True", "False" };
    const int urgency = ui->cbUrgency->currentIndex() - 1;
    const bool isRated = ui->wRating->rating() > 0 || touched.contains("xmp.Rating");
    QVariantMap map = {
        { "xmpRights.Marked", marked[qMax(0, ui->cbCopyrightStatus->currentIndex())] },
        { "photoshop.Urgency", urgency < 0 ? QString() : QString::number(urgency) },
        { "photoshop.DateCreated", xmpDateOf(ui->leDateCreated->text()) },
        { "xmp.Rating", isRated ? QString::number(ui->wRating->rating()) : QString() },
    };
    for (auto entry = map.begin(); entry != map.end(); ++entry) {
        if (!touched.contains(entry.key()) && lastValues.contains(entry.key()))
            *entry = lastValues[entry.key()];
    }
    return map;
}

QVariantMap EditXMPWidget::values() const
{
    QVariantMap map = otherValues();
    for (auto editor = editors.begin(); editor != editors.end(); ++editor)
        map.insert(editor.key(), (*editor)->value());
    map.insert(allKeywordsKey, map.take("dc.subject"));
    if (!compact) {
        if (!lastValues.contains("xmp.CreateDate"))
            map.insert("xmp.CreateDate", QString(dateTakenPlaceholder));
        map.insert("xmp.ModifyDate", QDateTime::currentDateTime().toString(Qt::ISODate));
    }
    return map;
}

QVariantMap EditXMPWidget::valuesForAll() const
{
    QVariantMap map = values();
    if (!ui->cbKeep->isChecked())
        return map;
    for (const QString &key : map.keys()) {
        if (isEmptyValue(map[key]) || (key == "xmp.Rating" && map[key].toInt() == 0))
            map.remove(key);
    }
    return map;
}

static QString readableDate(const QVariant &value)
{
    return QDateTime::fromString(value.toString(), Qt::ISODate).toString(Qt::ISODate).replace('T', ' ');
}

void EditXMPWidget::setValues(const QVariantMap &map)
{
    lastValues = map;
    touched.clear();
    for (auto editor = editors.begin(); editor != editors.end(); ++editor)
        (*editor)->setValue(map.value(editor.key()));

    ui->wKeywords->setValue(keywordsOfValues(map));

    const QString marked = map.value("xmpRights.Marked").toString();
    ui->cbCopyrightStatus->setCurrentIndex(marked == "True" ? 1 : marked == "False" ? 2 : 0);
    ui->lCreationDate->setText(readableDate(map.value("xmp.CreateDate")));
    ui->lModificationDate->setText(readableDate(map.value("xmp.ModifyDate")));
    const QVariant urgency = map.value("photoshop.Urgency");
    ui->cbUrgency->setCurrentIndex(isEmptyValue(urgency) ? 0 : urgency.toInt() + 1);
    ui->leDateCreated->setText(map.value("photoshop.DateCreated").toString());
    ui->wRating->setRating(qBound(0, map.value("xmp.Rating").toInt(), 5));
}

bool EditXMPWidget::checkRequired()
{
    const QString date = ui->leDateCreated->text();
    if (touched.contains("photoshop.DateCreated") && xmpDateOf(date).isNull()) {
        reportNoDate(this, date, xmpDateOf);
        return false;
    }
    QList<FieldEditor *> fields;
    for (XmpEditBase *editor : qAsConst(editors))
        fields.append(editor);
    return requiredFieldsAreFilled(this, fields);
}

void EditXMPWidget::readSettings(const QSettings &settings)
{
    ui->cbMode->setCurrentIndex(settings.value("XMP/mode", XmpAndIptc).toInt());
    ui->cbOpenLastTab->setChecked(settings.value("XMP/lastTab", false).toBool());
    if (ui->cbOpenLastTab->isChecked())
        ui->tabWidget->setCurrentIndex(settings.value("XMP/lastTabIndex", 0).toInt());
    ui->cbReplace->setChecked(settings.value("XMP/replace", false).toBool());
    // Whatever was chosen last time: who gives 500 photos one more keyword has not seen those that they have.
    ui->cbKeep->setChecked(true);
    ui->cbAdd->setChecked(true);
}

void EditXMPWidget::saveSettings(QSettings &settings) const
{
    settings.setValue("XMP/mode", ui->cbMode->currentIndex());
    settings.setValue("XMP/lastTab", ui->cbOpenLastTab->isChecked());
    settings.setValue("XMP/lastTabIndex", ui->tabWidget->currentIndex());
    settings.setValue("XMP/replace", ui->cbReplace->isChecked());
}

void EditXMPWidget::saveFieldHistory() const
{
    QSettings settings(fieldSettingsFile(), QSettings::IniFormat);
    for (const XmpEditBase *editor : editors)
        editor->saveSettings(settings);
}

#include "moc_editxmpwidget.cpp"
