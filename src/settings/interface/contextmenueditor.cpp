/*
 * Edits one menu at a time out of a copy of all lists. The combo box picks the menu; showMenu()
 * puts it into the list widget, and keepShownMenu() must bring it back before another is shown or
 * the copies are stored. When a menu was edited or reset, store() hands the copies to the manager
 * and writes the file.
 */
#include "settings/interface/contextmenueditor.h"

#include "settings/dlgsettingspanel.h"
#include "ui_contextmenueditor.h"
#include "widgets/commands/commandinfo.h"
#include "widgets/commands/customisationfile.h"

static QStringList namesOf(const ToolBarEntries &entries)
{
    QStringList names;
    for (const ToolBarEntry &entry : entries)
        names << entry.name;
    return names;
}

ContextMenuEditor::ContextMenuEditor(QWidget *parent)
    : QWidget(parent)
    , ui(new Ui::ContextMenuEditor)
{
    ui->setupUi(this);
    connect(ui->pbCtxDefault, &QPushButton::clicked, this, [this] {
        menus[shown] = ContextMenuManager::defaultActionNames(shown);
        // showMenu() takes a new baseline, so keepShownMenu() could not see this change.
        modified = true;
        showMenu();
    });
}

ContextMenuEditor::~ContextMenuEditor() = default;

void ContextMenuEditor::load(bool viewerFirst)
{
    for (size_t menu = 0; menu < menus.size(); ++menu)
        menus[menu] = ContextMenuManager::instance()->actionNames(menu);
    ui->cbCtxMode->setCurrentIndex(
        viewerFirst ? ContextMenuManager::ViewerMenu : ContextMenuManager::BrowserThumbnailMenu);
    showMenu();
    // Connected last: setting the index above would otherwise run keepShownMenu() before the list
    // holds a menu.
    connect(ui->cbCtxMode, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] {
        keepShownMenu();
        showMenu();
    });
}

void ContextMenuEditor::store()
{
    keepShownMenu();
    if (!modified)
        return;
    ContextMenuManager *manager = ContextMenuManager::instance();
    manager->lists = menus;
    if (manager->fileName.isEmpty())
        manager->fileName = "default.cmenu";
    if (!ContextMenuManager::save(manager->fileName, menus))
        warnAboutUnsavedFile(this, customisationPath(manager->fileName));
}

void ContextMenuEditor::showMenu()
{
    shown = ui->cbCtxMode->currentIndex();
    ToolBarEntries entries;
    for (const QString &name : qAsConst(menus[shown]))
        entries << ToolBarEntry::parse(name.isEmpty() ? separatorName : name);
    ui->list->edit(shown == ContextMenuManager::ViewerMenu ? viewerCommands : browserCommands, {}, entries);
    // Read back from the list, as edit() may drop unknown names. Compared with menus[shown], a
    // menu merely looked at could count as changed.
    namesAsShown = namesOf(ui->list->entries());
}

void ContextMenuEditor::keepShownMenu()
{
    const QStringList names = namesOf(ui->list->entries());
    if (names == namesAsShown)
        return;
    menus[shown] = names;
    modified = true;
}

#include "moc_contextmenueditor.cpp"
