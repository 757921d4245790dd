#include "widgets/fields/foldercompleter.h"

#include "platform/folderlisting.h"
#include "widgets/diskanswer.h"

#include <QAbstractItemView>
#include <QLineEdit>
#include <QStringListModel>

FolderCompleter::FolderCompleter(QLineEdit *field, Offer offer)
    : QCompleter(field)
    , field(field)
    , offer(offer)
    , paths(new QStringListModel(this))
{
    setModel(paths);
    setCaseSensitivity(Qt::CaseInsensitive);
    popup()->setTextElideMode(Qt::ElideLeft); // their names are at the end
    connect(field, &QLineEdit::textEdited, this, &FolderCompleter::follow);
}

static QStringList pathsIn(const QString &folder, FolderCompleter::Offer offer)
{
    QVector<platform::FolderEntry> entries;
    platform::listFolder(folder, &entries);
    QStringList paths;
    for (const platform::FolderEntry &entry : qAsConst(entries)) {
        if (!entry.facts.isHidden && (entry.facts.isDir || offer == FolderCompleter::FilesToo))
            paths.append(folder + entry.name);
    }
    paths.sort(Qt::CaseInsensitive);
    return paths;
}

void FolderCompleter::follow(const QString &text)
{
    const QString typed = text.left(text.lastIndexOf('/') + 1);
    if (typed == folder)
        return;
    folder = typed;
    paths->setStringList({});
    if (!typed.startsWith('/'))
        return;
    const auto show = [this, typed](const QStringList &found, bool) {
        if (typed != folder)
            return;
        paths->setStringList(found);
        if (field->hasFocus()) {
            setCompletionPrefix(field->text());
            complete();
        }
    };
    askDiskAside(
        nullptr, this, 0, [typed, offer = offer] { return pathsIn(typed, offer); }, show);
}

#include "moc_foldercompleter.cpp"
