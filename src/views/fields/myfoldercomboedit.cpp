#include "views/fields/myfoldercomboedit.h"

#include "core/pathparts.h"
#include "views/fields/folderfieldparts.h"
#include "widgets/diskanswer.h"
#include "widgets/fields/combohistory.h"
#include "widgets/fields/suggestions.h"
#include "widgets/filedialogs.h"

#include <QCompleter>
#include <QFileDialog>

MyFolderComboEdit::MyFolderComboEdit(QWidget *parent)
    : MyFolderComboEdit(parent, true)
{
}

MyFolderComboEdit::MyFolderComboEdit(QWidget *parent, bool withFavorites)
    : QWidget(parent)
    , combo(new QComboBox(this))
{
    combo->setEditable(true);
    combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    combo->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    combo->completer()->setCaseSensitivity(Qt::CaseSensitive);          // "pics" is not the "Pics" of the history
    combo->completer()->setCompletionMode(QCompleter::PopupCompletion); // the parent of a known folder can be typed
    letEnterThrough(combo->completer());
    // The pop-up takes the next click, so it goes when it has nothing to add.
    const auto closeIdlePopup = [this] {
        const QCompleter *completer = combo->completer();
        if (completer->completionCount() == 1 && completer->currentCompletion() == combo->currentText())
            completer->popup()->hide();
    };
    connect(combo->lineEdit(), &QLineEdit::textEdited, this, closeIdlePopup, Qt::QueuedConnection);
    QToolButton *browse = createBrowseButton(this);

    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(combo);
    row->addWidget(browse);
    if (withFavorites)
        row->addWidget(createFavoritesButton(this, [this](const QString &folder) { setFolder(folder); }));
    setFocusPolicy(Qt::StrongFocus);
    setFocusProxy(combo);

    connect(browse, &QToolButton::clicked, this, &MyFolderComboEdit::onButton);
    connect(combo, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int index) {
        if (index < 0)
            return;
        const QString text = combo->itemText(index);
        moveToTopOfHistory(combo, text);
        emit folderChanged(text);
    });
}

QString MyFolderComboEdit::folder() const
{
    return withHomeFolder(QDir::fromNativeSeparators(combo->currentText()));
}

void MyFolderComboEdit::setFolder(const QString &folder)
{
    const QString text = displayedFolder(folder);
    if (text.isEmpty() || text == combo->currentText())
        return;
    moveToTopOfHistory(combo, text);
    emit folderChanged(text);
}

QStringList MyFolderComboEdit::history(int count) const
{
    QStringList paths;
    if (combo->findText(combo->currentText()) < 0)
        paths.append(folder());
    for (int i = 0; i < combo->count() && i != count; ++i)
        paths.append(QDir::fromNativeSeparators(combo->itemText(i)));
    return paths;
}

void MyFolderComboEdit::addHistory(const QStringList &paths)
{
    for (const QString &path : paths) {
        if (!path.isEmpty())
            combo->addItem(QDir::toNativeSeparators(path));
    }
}

void MyFolderComboEdit::onButton()
{
    const QPointer<QWidget> alive = this;
    const QString chosen = QFileDialog::getExistingDirectory(
        this, title.isEmpty() ? tr("Choose a pathname") : title, answeringPlace(folder()));
    if (alive)
        setFolder(chosen);
}

MyFileComboEdit::MyFileComboEdit(QWidget *parent)
    : MyFolderComboEdit(parent, false)
{
    connect(this, &MyFolderComboEdit::folderChanged, this, &MyFileComboEdit::filenameChanged);
}

void MyFileComboEdit::onButton()
{
    const QPointer<QWidget> alive = this;
    const QString chosen = chooseOpenFile(this, title.isEmpty() ? tr("Choose a file") : title, comboBox()->itemText(0),
        tr("Images") + " (*.png *.jpg *.tif *.bmp *.gif)");
    if (alive)
        setFolder(chosen);
}

#include "moc_myfoldercomboedit.cpp"
