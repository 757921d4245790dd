// The editors of the datasets, and what fills them without typing.
#include "core/appsettings.h"
#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "platform/text.h"
#include "tools/metadata/fields/iptceditors.h"
#include "tools/metadata/iptc/dlgiptc.h"
#include "tools/metadata/iptc/iptcdategroup.h"
#include "ui_dlgiptc.h"
#include "widgets/filedialogs.h"

#include <QSettings>
#include <QStringListModel>
#include <QTextCodec>

constexpr int priorityDataset = 10, cycleDataset = 75, countryCodeDataset = 100;
constexpr int codeLength = 3;

void DlgIptc::setupFields()
{
    const struct {
        IptcEditBase *editor;
        int dataset;
    } fieldsOfForm[] = {
        { ui->wCaption, 120 },
        { ui->wLocalCaption, 121 },
        { ui->wCaptionWriter, 122 },
        { ui->wHeadline, 105 },
        { ui->wSpecial, 40 },
        { ui->wCategory, 15 },
        { ui->wKeywords, 25 },
        { ui->wSupCategories, 20 },
        { ui->wByline, 80 },
        { ui->wBylineTitle, 85 },
        { ui->wCredits, 110 },
        { ui->wSource, 115 },
        { ui->wCopyright, 116 },
        { ui->wContact, 118 },
        { ui->wEditStatus, 7 },
        { ui->wJobId, 22 },
        { ui->wProgram, 65 },
        { ui->wProgramVersion, 70 },
        { ui->wLocCode, 26 },
        { ui->wContent, 27 },
        { ui->wCity, 90 },
        { ui->wSubloc, 92 },
        { ui->wState, 95 },
        { ui->wCountry, 101 },
        { ui->wObjectName, 5 },
        { ui->wReference, 103 },
    };
    const QString folder = AppSettings::instance()->userDataFolder();
    loadIptcLibrary(library, folder + "iptc_library.json");
    QSettings values(folder + "iptc.ini", QSettings::IniFormat);
    for (const auto &[editor, dataset] : fieldsOfForm) {
        editor->init(&fields, dataset, values);
        editors.insert(dataset, editor);
        connect(editor, &IptcEditBase::hasChanged, this, &DlgIptc::markChanged);
        connect(editor, &IptcEditBase::menuRequested, this, &DlgIptc::onMenuRequested);
    }
    for (IptcComboBox *codeField : { ui->wCategory, ui->wLocCode }) {
        codeField->setMenuButtonHidden(true);
        codeField->lineEdit()->setMaxLength(codeLength);
    }
}

void DlgIptc::setupOtherFields()
{
    loadCountries();
    const std::pair<QComboBox *, int> lists[] = { { ui->cbPriority, priorityDataset }, { ui->cbObject, cycleDataset },
        { ui->cbCountryCode, countryCodeDataset } };
    for (const auto &[list, dataset] : lists) {
        const auto touch = [this, dataset = dataset] {
            touched.insert(dataset);
            markChanged();
        };
        connect(list, QOverload<int>::of(&QComboBox::activated), this, touch);
        if (list->isEditable())
            connect(list->lineEdit(), &QLineEdit::textEdited, this, touch);
    }
    createdDate = new IptcDateGroup({ ui->rbCreate1, ui->deCreate, ui->teCreate, ui->rbCreate2, ui->cbCreate,
                                        ui->rbCreate3, ui->leCreate, ui->label_2 },
        IptcDateCreated, IptcTimeCreated, this);
    releasedDate = new IptcDateGroup({ ui->rbRelease1, ui->deRelease, ui->teRelease, ui->rbRelease2, ui->cbRelease,
                                         ui->rbRelease3, ui->leRelease, ui->label_3 },
        IptcReleaseDate, IptcReleaseTime, this);
    for (IptcDateGroup *group : { createdDate, releasedDate })
        connect(group, &IptcDateGroup::changed, this, [this] { markChanged(); });
}

// Without the file of codes the user types one.
void DlgIptc::loadCountries()
{
    QFile file(QCoreApplication::applicationDirPath() + "/country.txt");
    if (!file.open(QIODevice::ReadOnly)) {
        ui->cbCountryCode->setEditable(true);
        return;
    }
    ui->cbCountryCode->addItem(QString());
    for (const QString &line : QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts))
        ui->cbCountryCode->addItem(QString(line).replace('\t', "     "));
}

void DlgIptc::showCountry(const QString &code)
{
    if (ui->cbCountryCode->isEditable())
        return ui->cbCountryCode->setEditText(code);
    const int index = ui->cbCountryCode->findText(code + ' ', Qt::MatchStartsWith);
    ui->cbCountryCode->setCurrentIndex(code.isEmpty() ? 0 : index);
}

IptcFields DlgIptc::storeFields() const
{
    IptcFields stored;
    for (const IptcEditBase *editor : editors)
        editor->store(stored);
    createdDate->store(stored);
    releasedDate->store(stored);

    const int priority = ui->cbPriority->currentIndex(), cycle = ui->cbObject->currentIndex();
    const QString country = ui->cbCountryCode->currentText();
    const std::pair<int, QString> chosen[] = {
        { priorityDataset, priority > 0 ? QString::number(priority - 1) : QString() },
        { cycleDataset, cycle > 0 ? QString(QChar('a' + cycle - 1)) : QString() },
        { countryCodeDataset, ui->cbCountryCode->isEditable() ? country : country.left(codeLength) },
    };
    for (const auto &[dataset, value] : chosen) {
        if (touched.contains(dataset))
            stored.setText(dataset, value);
        else if (fields.fields.contains(dataset))
            stored.fields.insert(dataset, fields.fields[dataset]);
    }
    return stored;
}

void DlgIptc::showFields(const IptcFields &newFields)
{
    fields = newFields;
    touched.clear();
    for (IptcEditBase *editor : qAsConst(editors))
        editor->load();
    createdDate->load(fields);
    releasedDate->load(fields);
    // A value that is in no list shows none of them.
    const QString priority = fields.text(priorityDataset, {}), cycle = fields.text(cycleDataset, {});
    bool isNumber = false;
    const int level = priority.toInt(&isNumber);
    ui->cbPriority->setCurrentIndex(priority.isEmpty() ? 0 : isNumber && level >= 0 && level <= 8 ? level + 1 : -1);
    ui->cbObject->setCurrentIndex(cycle.isEmpty() ? 0 : QStringList({ "a", "b", "c" }).indexOf(cycle) + 1);
    showCountry(fields.text(countryCodeDataset, {}));
}

void DlgIptc::onModeChanged(int mode)
{
    const auto isShown = [=](int dataset) { return mode < XmpOnly || iptcHasXmpMapping(dataset); };
    for (auto editor = editors.begin(); editor != editors.end(); ++editor)
        (*editor)->setEnabled(isShown(editor.key()));
    ui->cbPriority->setEnabled(isShown(priorityDataset));
    ui->cbObject->setEnabled(isShown(cycleDataset));
}

QString DlgIptc::textOfField(int dataset) const
{
    if (const IptcEditBase *editor = editors.value(dataset))
        return editor->text();
    return dataset == countryCodeDataset ? ui->cbCountryCode->currentText().left(codeLength) : QString();
}

void DlgIptc::appendToField(int dataset, const QString &text)
{
    if (IptcEditBase *editor = editors.value(dataset))
        editor->insertText(text);
}

void DlgIptc::onMenuRequested(int id, const QPoint &pt)
{
    QList<OtherField> others;
    for (const IptcFieldRow &row : iptcFieldTable) {
        if (row.dataset == id || row.dataset == priorityDataset || row.dataset == cycleDataset)
            continue;
        const bool hasText = usesPlaceholders() || !textOfField(row.dataset).isEmpty();
        others.append({ row.dataset, iptcFieldLabel(row.dataset), hasText, editors.contains(row.dataset) });
    }
    const IptcEditBase *editor = editors[id];
    const QString purpose = id == 120 ? "caption" : id == IptcKeywords ? "keywords" : "all";
    ValueCombo *values = editor->fieldFlags() & IptcEditBase::KeepsValues ? editor->combo() : nullptr;
    showFieldMenu(this, pt, others, library, purpose, values, [=](const FieldMenuChoice &choice) {
        const QString text = choice.value.toString();
        if (choice.kind == FieldMenuChoice::InsertFrom)
            appendToField(id, textOfField(choice.value.toInt()));
        else if (choice.kind == FieldMenuChoice::CopyInto)
            appendToField(choice.value.toInt(), textOfField(id));
        else if (choice.kind == FieldMenuChoice::Placeholder)
            appendToField(id, usesPlaceholders() ? text : expandPlaceholder(text));
        else if (id == IptcKeywords)
            addKeywords(text);
        else
            appendToField(id, text);
    });
}

void DlgIptc::setupKeywordSources()
{
    ui->pbInsert->setIcon(namedIcon("arrow_top.png"));
    ui->lwHistory->setModel(ui->wKeywords->combo()->valueModel());
    ui->cvKeywords->showCategories();
    connect(ui->cbListChoice, QOverload<int>::of(&QComboBox::currentIndexChanged), ui->stackedWidget,
        &QStackedWidget::setCurrentIndex);
    connect(ui->pbInsert, &QToolButton::clicked, this, &DlgIptc::onKeywordInsert);
    connect(ui->pbFileImport, &QPushButton::clicked, this, &DlgIptc::onFileImport);
    connect(ui->lwHistory, &QListView::doubleClicked, this,
        [this](const QModelIndex &index) { ui->wKeywords->insertText(index.data().toString()); });
    connect(ui->lwFile, &QListView::doubleClicked, this,
        [this](const QModelIndex &index) { addKeywords(index.data().toString()); });
    connect(ui->cvKeywords, &QColumnView::doubleClicked, this, &DlgIptc::addCategory);
}

// Several keywords may stand in one line, but not in a heading.
void DlgIptc::addKeywords(const QString &entry)
{
    const QStringList keywords = entry.startsWith("--") ? QStringList(entry) : entry.split(',');
    for (const QString &keyword : keywords)
        ui->wKeywords->insertText(keyword.trimmed());
}

void DlgIptc::addCategory(const QModelIndex &category)
{
    const bool withParents = ui->cbKeywordParent->isChecked();
    const bool eachLevel = withParents && MyThumbSettings::instance()->metadataOptions.applyParent;
    for (const QString &path : ui->cvKeywords->keywordsOf(category, eachLevel))
        ui->wKeywords->insertText(withParents ? path : path.section('|', -1));
}

void DlgIptc::onKeywordInsert()
{
    QAbstractItemView *const sources[] = { ui->lwHistory, ui->cvKeywords, ui->lwFile };
    const QAbstractItemView *source = sources[qBound(0, ui->cbListChoice->currentIndex(), 2)];
    if (source == ui->cvKeywords) {
        for (const QString &keyword : ui->cvKeywords->keywordsOf(source->currentIndex(), false))
            ui->wKeywords->insertText(keyword);
        return;
    }
    for (const QModelIndex &index : source->selectionModel()->selectedIndexes()) {
        const QString text = index.data().toString();
        if (source == ui->lwHistory)
            ui->wKeywords->insertText(text);
        else if (!text.startsWith("--")) // a heading among the selected lines
            addKeywords(text);
    }
}

void DlgIptc::onFileImport()
{
    QSettings &settings = AppSettings::instance()->settings();
    const QPointer<DlgIptc> alive = this;
    const QString path = chooseOpenFile(this, QCoreApplication::translate("Misc", "Open Text File"),
        settings.value("Iptc/textFile").toString(), "IPTC Text Files (*.txt)");
    if (!alive || path.isEmpty())
        return;
    loadKeywordTextFile(path);
    settings.setValue("Iptc/textFile", path);
}

// One entry a line. Tabs in front of a line put it below the one that has fewer; in a file whose first special
// character is a comma, every line stays as it is.
static QStringList keywordEntries(const QString &text)
{
    enum { Undecided, Flat, Indented } form = Undecided;
    QStringList entries, ancestors;
    for (QString line : text.split('\n')) {
        line.remove('\r');
        if (line.isEmpty())
            continue;
        if (form == Undecided)
            form = line.contains(',') ? Flat : line.contains('\t') ? Indented : Undecided;
        if (form == Flat) {
            entries.append(line);
            continue;
        }
        int depth = 0;
        while (depth < line.size() && line[depth] == '\t')
            ++depth;
        ancestors = ancestors.mid(0, depth) << line.mid(depth);
        entries.append(form == Indented ? ancestors.join('|') : ancestors.last());
    }
    return entries;
}

void DlgIptc::loadKeywordTextFile(const QString &path)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return;
    const QByteArray content = file.readAll();
    const QTextCodec *marked = QTextCodec::codecForUtfText(content, nullptr);
    const QString text = marked ? marked->toUnicode(content) : platform::textFromLocal(content);
    delete ui->lwFile->model();
    ui->lwFile->setModel(new QStringListModel(keywordEntries(text), this));
}
