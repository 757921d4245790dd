#include "widgets/commands/contextmenumanager.h"

#include "widgets/commands/commandinfo.h"
#include "widgets/commands/customisationfile.h"

static QStringList headings()
{
    return { "[BrowserThumbnail]", "[BrowserPreview]", "[Viewer]" };
}

void ContextMenuManager::load(const QString &name)
{
    const QString path = customisationPath(name.isEmpty() ? "default.cmenu" : name);
    if (readFile(path)) {
        fileName = path;
    } else {
        fileName.clear();
        lists = {};
    }
}

bool ContextMenuManager::readFile(const QString &path)
{
    const auto sections = readSections(path, headings(), LineRule::exact);
    if (sections)
        std::copy(sections->begin(), sections->end(), lists.begin());
    return sections.has_value();
}

bool ContextMenuManager::save(const QString &name, const Lists &lists)
{
    return writeContextMenuFile(customisationPath(name), lists);
}

QStringList ContextMenuManager::actionNames(int menu) const
{
    const QStringList &names = lists[menu == BrowserThumbnailMenu || menu == BrowserPreviewMenu ? menu : ViewerMenu];
    return fileName.isEmpty() && names.isEmpty() ? defaultActionNames(menu) : names;
}

QStringList ContextMenuManager::defaultActionNames(int menu)
{
    switch (menu) {
    case BrowserThumbnailMenu:
        return { "cmd_removeCat", "cmd_removeAllCat", separatorName, "cmd_open", "cmd_fullscreen", "cmd_openWith",
            "cmd_openContainer", "cmd_openExplorer", "cmd_openAll", separatorName, "cmd_cutFile", "cmd_copyFile",
            "cmd_pasteFile", separatorName, "cmd_copyFileTo", "cmd_moveFileTo", "cmd_deleteFile", "cmd_renameFile",
            "cmd_newFolder", separatorName, "cmd_print", separatorName, "cmd_metadataM", separatorName, "cmd_convert",
            "cmd_convertM", "cmd_batchRename", separatorName, "cmd_addFavorite", separatorName, "cmd_properties" };
    case BrowserPreviewMenu:
        return { "cmd_open", "cmd_fullscreen", separatorName, "cmd_navigateM", separatorName, "cmd_zoomM",
            "cmd_useTranspIndex", "cmd_useAlpha", "cmd_showAlpha", "cmd_tiled", separatorName, "cmd_copyFileTo",
            "cmd_moveFileTo", "cmd_deleteFile", "cmd_renameFile", "cmd_newFolder" };
    default:
        return { "cmd_fullscreen", "cmd_quickSlide", "cmd_openWith", "cmd_openExplorer", separatorName, "cmd_navigateM",
            separatorName, "cmd_zoomM", separatorName, "cmd_crop", separatorName, "cmd_copy", "cmd_copyFileTo",
            "cmd_moveFileTo", "cmd_deleteFile", "cmd_renameFile", separatorName, "cmd_properties", separatorName,
            "cmd_close" };
    }
}

bool writeContextMenuFile(const QString &path, const ContextMenuManager::Lists &lists)
{
    QVector<FileSection> sections;
    for (const QString &heading : headings())
        sections.append({ heading, lists[sections.size()] });
    return writeSections(path, sections);
}
