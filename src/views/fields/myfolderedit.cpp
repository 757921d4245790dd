#include "views/fields/myfolderedit.h"

#include "core/pathparts.h"
#include "views/fields/folderfieldparts.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"

MyFolderEdit::MyFolderEdit(QWidget *parent)
    : QWidget(parent)
    , edit(new QLineEdit(this))
{
    QToolButton *browse = createBrowseButton(this);
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(edit);
    row->addWidget(browse);
    row->addWidget(createFavoritesButton(this, [this](const QString &folder) { setFolder(folder); }));
    setFocusPolicy(Qt::StrongFocus);
    setFocusProxy(edit);

    connect(browse, &QToolButton::clicked, this, &MyFolderEdit::onButton);
    connect(edit, &QLineEdit::textEdited, this, &MyFolderEdit::folderChanged);
}

QString MyFolderEdit::folder() const
{
    return withHomeFolder(QDir::fromNativeSeparators(edit->text()));
}

bool MyFolderEdit::checkFolder()
{
    if (QDir::isAbsolutePath(folder()))
        return true;
    const QPointer<QWidget> alive = this;
    showMessage(window(), tr("Error"),
        folder().isEmpty()
            ? tr("You need to choose an output folder.")
            : tr("\"%1\" does not tell where that folder lies. Enter its whole path, or choose it.").arg(edit->text()));
    if (alive)
        setFocus();
    return false;
}

void MyFolderEdit::setFolder(const QString &folder)
{
    const QString text = displayedFolder(folder);
    if (text == edit->text())
        return;
    edit->setText(text);
    emit folderChanged(text);
}

void MyFolderEdit::onButton()
{
    const QPointer<QWidget> alive = this;
    const QString chosen = chooseDirectory(this, folder());
    if (alive && !chosen.isEmpty())
        setFolder(chosen);
}

#include "moc_myfolderedit.cpp"
