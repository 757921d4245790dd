#include "views/files/deletequestion.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/pathparts.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemmodel.h"
#include "platform/lastslash.h"
#include "widgets/notice.h"

#include <QItemSelectionModel>

DeleteQuestion::DeleteQuestion(const ItemSelection &files, bool toTrash)
    : toTrash(toTrash)
{
    const QItemSelectionModel *selection = files.selectionModel();
    for (const ItemSelection::Item &file : files) {
        const QString name = fileNameOfPath(platform::withoutLastSlash(file.filePath()));
        (file.companion ? companions : chosen).append(name);
        tagged |= selection && !file.companion && !selection->isSelected(file.modelIndex());
    }
    const auto *list = qobject_cast<const ItemModel *>(files.model());
    inAlbum = list && list->catalogRequest().album() >= 0;
}

QString DeleteQuestion::sentence() const
{
    const int count = chosen.size();
    const QString items = count == 1 ? (tagged ? tr("the tagged \"%1\"") : QString("\"%1\"")).arg(chosen.first())
        : tagged                     ? tr("the %n tagged items", nullptr, count)
                                     : tr("these %n items", nullptr, count);
    if (toTrash)
        return (inAlbum ? tr("Move %1 from the disk to the trash?") : tr("Move %1 to the trash?")).arg(items);
    return (inAlbum ? tr("Delete %1 from the disk for good?") : tr("Delete %1 for good?")).arg(items);
}

// Who needs no question has the trash. Shift may still be held from selecting, and then all would be gone for good.
bool DeleteQuestion::isNeeded() const
{
    const AppSettings *settings = AppSettings::instance();
    return settings->confirmDel || (!toTrash && settings->useRecycleBin);
}

bool DeleteQuestion::ask(QWidget *parent) const
{
    if (!isNeeded())
        return true;
    QStringList parts{ sentence() };
    if (chosen.size() > 1)
        parts.append(firstNames(chosen));
    if (!companions.isEmpty())
        parts.append(tr("Companions that go too:") + '\n' + firstNames(companions));
    if (withEdits)
        parts.append(tr("Your edits are not saved, and go too."));
    return confirmWarning(parent, tr("Delete items"), parts.join("\n\n"), toTrash ? QMessageBox::Yes : QMessageBox::No);
}
