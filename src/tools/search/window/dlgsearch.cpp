#include "tools/search/window/dlgsearch.h"
#include "ui_dlgsearch.h"

#include "core/mythumbsettings.h"
#include "platform/lastslash.h"
#include "platform/trace.h"
#include "tools/search/engine/searchfieldtable.h"
#include "tools/search/engine/searchitem.h"
#include "tools/search/engine/searchprocess.h"
#include "tools/search/window/searchfield.h"
#include "widgets/fields/datefields.h"
#include "widgets/notice.h"
#include "widgets/themedmenu.h"

#include <QInputDialog>
#include <QPointer>

enum Page { CriteriaPage, ResultPage };

// With more entries, measuring the longest one takes seconds.
static constexpr int quickListSize = 20000;

// A window like any other, so that it doesn't lie on what it has found.
DlgSearch::DlgSearch(QWidget *parent)
    : QDialog(parent,
        Qt::Window | Qt::WindowTitleHint | Qt::WindowSystemMenuHint | Qt::WindowMinMaxButtonsHint
            | Qt::WindowCloseButtonHint)
    , ui(std::make_unique<Ui::DlgSearchClass>())
{
    setAttribute(Qt::WA_DeleteOnClose);
    ui->setupUi(this);
    ui->lPathname->setElideMode(Qt::ElideMiddle);
    ui->lPathname->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    auto *container = new QWidget;
    rows = new QVBoxLayout(container);
    rows->setSpacing(2);
    rows->setAlignment(Qt::AlignTop);
    ui->scrollArea->setWidget(container);
    for (const SettingsPair &pair : QList<SettingsPair>{
             { ui->leFolder, "folder" },
             { ui->leFilename, "filename" },
             { ui->rbAny, ui->rbAll, "all", false },
             { ui->cbRecurse, "recurse", false },
             { ui->cbDB, "db", false },
             { ui->cbCase, "case", false },
             { ui->cbIncludeFolders, "includeFolders", false },
             { ui->cbRegExp, "regexp", false },
         })
        helper.addPair(pair);
}

DlgSearch::~DlgSearch()
{
    search.reset();
    saveSettings();
}

void DlgSearch::saveSettings()
{
    if (!helper.window)
        return; // it was never shown
    helper.settings().setValue("default", criteriaText());
    saveDialogState(helper);
}

void DlgSearch::execSearch(const QString &path)
{
    restoreDialogState(helper, this);
    if (path.contains('/'))
        ui->leFolder->setFolder(path);
    else
        ui->leFilename->setText(path);
    ui->leFilename->selectAll();
    ui->cbDB->setEnabled(catalogSettings().useCatalog);

    presets.load();
    fillPresets(QString());
    connectControls();
    applyCriteriaText(helper.settings().value("default").toString(), true);
    showCriteria();
    ui->leFilename->setFocus();
    show();
}

void DlgSearch::askAgain(const QString &name, const QString &folder)
{
    if (!search) {
        if (!folder.isEmpty())
            ui->leFolder->setFolder(folder);
        if (!name.isEmpty())
            ui->leFilename->setText(name);
        showCriteria();
        ui->leFilename->selectAll();
    }
    setWindowState(windowState() & ~Qt::WindowMinimized);
    raise();
    activateWindow();
}

void DlgSearch::connectControls()
{
    listTimer.setInterval(200);
    connect(&listTimer, &QTimer::timeout, this, &DlgSearch::listFound);
    connect(ui->pbAdd, &QPushButton::clicked, this, &DlgSearch::onAdd);
    connect(ui->pbClear, &QPushButton::clicked, this, &DlgSearch::onClearAll);
    connect(ui->pbSaveAs, &QPushButton::clicked, this, &DlgSearch::onHistoryAdd);
    connect(ui->pbSave, &QPushButton::clicked, this, &DlgSearch::onSave);
    connect(ui->pbRemove, &QPushButton::clicked, this, &DlgSearch::onHistoryRemove);
    connect(ui->cbHistory, qOverload<int>(&QComboBox::activated), this, &DlgSearch::onHistoryChanged);
    connect(ui->pbSearch, &QPushButton::clicked, this, &DlgSearch::onApply);
    connect(ui->pbClose, &QPushButton::clicked, this, &DlgSearch::reject);
    connect(ui->pbBrowse, &QPushButton::clicked, this, &DlgSearch::browse);
    connect(ui->pbBack, &QPushButton::clicked, this, &DlgSearch::showCriteria);
    connect(ui->pbAbort, &QPushButton::clicked, this, [this] {
        if (search)
            search->requestStop();
    });
}

// ---- Criteria as a text ----

QString DlgSearch::criteriaText() const
{
    QString text;
    if (!ui->leFilename->text().isEmpty())
        text += "filename " + ui->leFilename->text() + '\n';
    if (!ui->leFolder->folder().isEmpty())
        text += "pathname " + ui->leFolder->folder() + '\n';
    text += QString("recurse %1\nregexp %2\nall %3\ndb %4\n")
                .arg(ui->cbRecurse->isChecked())
                .arg(ui->cbRegExp->isChecked())
                .arg(ui->rbAll->isChecked())
                .arg(ui->cbDB->isChecked());
    for (SearchField *field : fields()) {
        field->storeToItem();
        text += field->condition().key + ' ' + field->condition().write() + '\n';
    }
    platform::trace("SEARCH <%s>\n", text.toLatin1().constData());
    return text;
}

bool DlgSearch::applyOption(const QString &key, const QString &value)
{
    const struct {
        const char *key;
        QAbstractButton *on, *off;
    } options[] = {
        { "recurse", ui->cbRecurse, nullptr },
        { "regexp", ui->cbRegExp, nullptr },
        { "db", ui->cbDB, nullptr },
        { "all", ui->rbAll, ui->rbAny },
    };
    for (const auto &option : options) {
        if (key != option.key)
            continue;
        if (option.off)
            (value.toInt() ? option.on : option.off)->setChecked(true);
        else
            option.on->setChecked(value.toInt());
        return true;
    }
    if (key == "filename")
        ui->leFilename->setText(value);
    else if (key == "pathname")
        ui->leFolder->setFolder(value);
    return key == "filename" || key == "pathname";
}

void DlgSearch::applyCriteriaText(const QString &text, bool onlyConditions)
{
    if (!onlyConditions) {
        ui->leFilename->clear();
        for (const char *option : { "recurse", "regexp", "db", "all" })
            applyOption(option, "0");
    }
    for (const QString &line : text.split('\n', Qt::SkipEmptyParts)) {
        const int blank = line.indexOf(' ');
        const QString key = line.left(blank), value = line.mid(blank + 1);
        if (blank < 0 || (!onlyConditions && applyOption(key, value)))
            continue;
        if (SearchField *field = addFieldRow(key)) {
            field->condition().read(value);
            field->setFromItem();
        }
    }
    updateButtons();
}

// ---- Conditions ----

SearchField *DlgSearch::addFieldRow(const QString &key)
{
    SearchField *field = createSearchField(key, rows->parentWidget());
    if (!field)
        return nullptr;
    connect(field, &QObject::destroyed, this, &DlgSearch::updateButtons, Qt::QueuedConnection);
    QWidget *previous = ui->scrollArea;
    for (const SearchField *row : fields()) {
        for (QWidget *control : row->controls()) {
            setTabOrder(previous, control);
            previous = control;
        }
    }
    return field;
}

QList<SearchField *> DlgSearch::fields() const
{
    QList<SearchField *> found;
    for (int i = 0; i < rows->count(); ++i) {
        if (auto *field = qobject_cast<SearchField *>(rows->itemAt(i)->widget()))
            found.append(field);
    }
    return found;
}

void DlgSearch::removeFields()
{
    qDeleteAll(fields());
}

void DlgSearch::updateButtons()
{
    ui->pbClear->setEnabled(!fields().isEmpty());
    for (QWidget *button : { ui->pbSave, ui->pbRemove })
        button->setEnabled(ui->cbHistory->currentIndex() >= 0);
}

void DlgSearch::onAdd()
{
    ThemedMenu menu(this);
    fillSearchFieldMenu(&menu);
    const QAction *chosen = menu.exec(ui->pbAdd->mapToGlobal(ui->pbAdd->rect().topRight()));
    ui->pbAdd->setDown(false);
    SearchField *field = chosen ? addFieldRow(chosen->data().toString()) : nullptr;
    updateButtons();
    if (!field)
        return;
    field->focusEditor();
    rows->activate();
    ui->scrollArea->ensureWidgetVisible(field);
}

void DlgSearch::onClearAll()
{
    removeFields();
    ui->cbHistory->setCurrentIndex(-1);
    updateButtons();
}

// ---- Presets ----

void DlgSearch::fillPresets(const QString &current)
{
    const QSignalBlocker blocker(ui->cbHistory);
    ui->cbHistory->clear();
    for (const SearchList::Entry &entry : presets.entries())
        ui->cbHistory->addItem(entry.name, entry.criteria);
    ui->cbHistory->setCurrentIndex(
        current.isEmpty() ? -1 : ui->cbHistory->findText(current, Qt::MatchFixedString | Qt::MatchCaseSensitive));
    updateButtons();
}

void DlgSearch::tellIfNotSaved(bool saved)
{
    if (!saved)
        showMessage(this, windowTitle(), tr("The list of searches cannot be saved."));
}

void DlgSearch::onHistoryChanged(int index)
{
    if (index < 0)
        return;
    removeFields();
    applyCriteriaText(ui->cbHistory->itemData(index).toString(), false);
}

void DlgSearch::onHistoryAdd()
{
    const QPointer<QInputDialog> dialog = new QInputDialog(this);
    dialog->setLabelText(tr("Search name:"));
    const bool accepted = dialog->exec() == Accepted;
    if (!dialog)
        return;
    const QString name = dialog->textValue();
    delete dialog;
    if (!accepted || name.isEmpty())
        return;
    const bool saved = presets.set(name, criteriaText());
    fillPresets(name);
    tellIfNotSaved(saved);
}

void DlgSearch::onSave()
{
    const int index = ui->cbHistory->currentIndex();
    if (index < 0)
        return;
    const QString criteria = criteriaText();
    ui->cbHistory->setItemData(index, criteria);
    tellIfNotSaved(presets.set(ui->cbHistory->itemText(index), criteria));
}

void DlgSearch::onHistoryRemove()
{
    const int index = ui->cbHistory->currentIndex();
    if (index < 0)
        return;
    const bool saved = presets.remove(ui->cbHistory->itemText(index));
    {
        const QSignalBlocker blocker(ui->cbHistory);
        ui->cbHistory->removeItem(index);
        ui->cbHistory->setCurrentIndex(qMin(index, ui->cbHistory->count() - 1));
    }
    onHistoryChanged(ui->cbHistory->currentIndex());
    updateButtons();
    tellIfNotSaved(saved);
}

// ---- Searching ----

SearchOptions DlgSearch::options() const
{
    SearchOptions options;
    options.folder = platform::withLastSlash(ui->leFolder->folder());
    options.pattern = ui->leFilename->text();
    options.matchAll = ui->rbAll->isChecked();
    options.subfolders = ui->cbRecurse->isChecked();
    options.regularExpression = ui->cbRegExp->isChecked();
    options.catalogOnly = ui->cbDB->isChecked() && ui->cbDB->isEnabled();
    options.caseSensitive = ui->cbCase->isChecked();
    options.folderNames = ui->cbIncludeFolders->isChecked();
    options.hiddenFiles = MyThumbSettings::instance()->view.showHiddenFiles;
    if (!options.regularExpression && !options.pattern.contains('*') && !options.pattern.contains('?'))
        options.pattern = '*' + options.pattern + '*';
    return options;
}

QString DlgSearch::errorIn(const SearchOptions &options) const
{
    QString error = options.patternError();
    for (const SearchField *field : fields()) {
        if (error.isEmpty())
            error = field->condition().error();
    }
    return error;
}

void DlgSearch::onApply()
{
    if (!datesAreReadable(this))
        return;
    SearchConditions conditions;
    for (SearchField *field : fields()) {
        field->storeToItem();
        conditions.push_back(field->sharedCondition());
    }
    const SearchOptions wanted = options();
    if (const QString error = errorIn(wanted); !error.isEmpty()) {
        showMessage(this, tr("Search"), tr("This is no regular expression:") + '\n' + error);
        return;
    }

    search.reset(new SearchProcess);
    connect(search.get(), &SearchProcess::pathnameChanged, this, &DlgSearch::onPathnameChanged);
    connect(search.get(), &SearchProcess::filenameFound, this, &DlgSearch::onFilenameFound);
    connect(search.get(), &SearchProcess::finished, this, &DlgSearch::onFinished);
    foundCount = 0;
    setWindowTitle(tr("Search"));
    ui->lInfo->clear();
    ui->lwList->clear();
    ui->lwList->addItem(tr("Searching..."));
    ui->lwList->setUniformItemSizes(true);
    ui->stackedWidget->setCurrentIndex(ResultPage);
    for (QWidget *button : { ui->pbSearch, ui->pbClose, ui->pbBrowse })
        button->hide();
    ui->pbAbort->show();
    ui->wPresets->setEnabled(false); // the search reads the conditions
    ui->lwList->setFocus();
    search->start(wanted, conditions);
}

void DlgSearch::onPathnameChanged(const QString &path)
{
    ui->lPathname->setText(QDir::toNativeSeparators(path));
}

// The list lays out all of its entries after each insertion, so many hits go in together.
void DlgSearch::onFilenameFound(const QStringList &paths)
{
    for (const QString &path : paths)
        unlisted.append(QDir::toNativeSeparators(path));
    if (foundCount == 0)
        listFound();
    else if (!listTimer.isActive())
        listTimer.start();
}

void DlgSearch::listFound()
{
    listTimer.stop();
    ui->lwList->addItems(unlisted);
    foundCount += unlisted.size();
    unlisted.clear();
    ui->lInfo->setText(tr("Files found (%1):").arg(foundCount));
}

void DlgSearch::onFinished()
{
    search.reset();
    listFound();
    ui->lwList->setUniformItemSizes(foundCount > quickListSize);
    ui->lwList->addItem(tr("Finished."));
    const QString summary = tr("Finished: %1 file(s) found.").arg(foundCount);
    setWindowTitle(summary);
    ui->lInfo->setText(summary);

    ui->pbAbort->hide();
    ui->wPresets->hide();
    for (QWidget *button : { ui->pbBack, ui->pbBrowse, ui->pbClose })
        button->show();
    QPushButton *next = foundCount > 0 ? ui->pbBrowse : ui->pbBack;
    next->setDefault(true);
    next->setFocus();
}

void DlgSearch::showCriteria()
{
    ui->stackedWidget->setCurrentIndex(CriteriaPage);
    for (QWidget *button : { ui->pbAbort, ui->pbBrowse, ui->pbBack })
        button->hide();
    for (QWidget *widget : QWidgetList{ ui->pbSearch, ui->pbClose, ui->wPresets })
        widget->show();
    ui->wPresets->setEnabled(true);
    ui->pbSearch->setDefault(true);
    ui->leFilename->setFocus();
}

void DlgSearch::browse()
{
    QStringList files;
    for (int row = 1; row <= foundCount; ++row)
        files.append(ui->lwList->item(row)->text());
    emit resultChanged(files);
}

#include "moc_dlgsearch.cpp"
