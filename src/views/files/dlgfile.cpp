#include "views/files/dlgfile.h"

#include "core/appsettings.h"
#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "platform/lastslash.h"
#include "ui_dlgfile.h"
#include "views/files/filenamevalidator.h"
#include "views/folders/bookmarksmanager.h"
#include "views/folders/mydirmodel.h"
#include "views/folders/myfolderview.h"
#include "widgets/diskanswer.h"
#include "widgets/fields/foldercompleter.h"
#include "widgets/fields/suggestions.h"
#include "widgets/notice.h"

constexpr int maxHistory = 20;

DlgFile::DlgFile(QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgFileClass)
{
    ui->setupUi(this);
}

DlgFile::~DlgFile() = default;

QString DlgFile::getFolder(QWidget *parent, bool copyMode, const QString &baseFolder)
{
    const QPointer<DlgFile> dialog = new DlgFile(parent);
    dialog->init(copyMode);
    const bool accepted = dialog->exec() == Accepted;
    if (!dialog)
        return QString();
    const QString folder = accepted ? dialog->takeChosenFolder(baseFolder) : QString();
    dialog->saveSettings();
    delete dialog.data();

    const auto facts = askForFacts(folder);
    if (folder.isEmpty() || !facts || facts->isDir)
        return facts ? folder : QString();
    if (!confirmWarning(parent, tr("Folder doesn't exist"),
            tr("Do you want to create this folder?") + '\n' + QDir::toNativeSeparators(folder), QMessageBox::Yes))
        return QString();
    // The copier reports a folder that could not be made.
    return askDisk([folder] { return QDir().mkpath(folder); }) ? folder : QString();
}

void DlgFile::init(bool copyMode)
{
    setWindowTitle(copyMode ? tr("Copy to") : tr("Move to"));
    ui->buttonBox->button(QDialogButtonBox::Ok)->setText(copyMode ? tr("Copy") : tr("Move"));
    initTree();
    initPathField();

    BookmarksMenu *favorites = BookmarksManager::instance()->createMenu(this);
    ui->tbFavorite->setMenu(favorites);
    ui->tbFavorite->setIcon(namedIcon("fav.png"));
    connect(favorites, &BookmarksMenu::open, this, &DlgFile::onFavorite);
    connect(ui->tbFavorite, &QToolButton::clicked, ui->tbFavorite, &QToolButton::showMenu);
    connect(ui->pbExpand, &QPushButton::clicked, this, &DlgFile::onExpand);
    connect(ui->pbCreate, &QPushButton::clicked, this, &DlgFile::onCreateFolder);

    const QSettings &settings = AppSettings::instance()->settings();
    ui->cbLastUsed->setChecked(settings.value("File/LastUsed").toBool());
    if (ui->cbLastUsed->isChecked())
        onExpand();
    restoreDialogSize(this, settings.value("File/geometry").toByteArray());
    ui->cbPath->setFocus();
    // What is typed takes the place of the last folder.
    QTimer::singleShot(0, ui->cbPath->lineEdit(), &QLineEdit::selectAll);
}

void DlgFile::initTree()
{
    tree = new MyFolderView(ui->frame);
    ui->treeLayout->addWidget(tree);
    tree->setShowHiddenFolder(MyThumbSettings::instance()->view.showHiddenFiles);
    tree->expandRoot();
    connect(tree, &MyFolderView::changeFolder, this, &DlgFile::onFavorite);
    connect(tree->dirModel(), &MyDirModel::dataChanged, this, &DlgFile::onTreeDataChanged);
}

void DlgFile::initPathField()
{
    QComboBox *field = ui->cbPath;
    field->addItems(AppSettings::instance()->settings().value("File/History").toStringList());
    field->setCurrentIndex(-1);
    field->setEditText(field->itemText(0));
    field->setValidator(new FilenameValidator(false, QString(), field));

    // Given to the combo box, a completion would be looked up among the history entries.
    field->setCompleter(nullptr);
    field->lineEdit()->setCompleter(new FolderCompleter(field->lineEdit(), FolderCompleter::FoldersOnly));
    letEnterThrough(field->lineEdit()->completer());

    connect(field, &QComboBox::editTextChanged, this, &DlgFile::onEditTextChanged);
    connect(field, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgFile::onIndexChanged);
    connect(ui->tbDelete, &QToolButton::clicked, field, [field] {
        field->removeItem(field->findText(field->currentText()));
        field->setCurrentIndex(-1);
        field->clearEditText();
    });
    onEditTextChanged();
}

QString DlgFile::takeChosenFolder(const QString &baseFolder)
{
    const QString typed = ui->cbPath->currentText();
    QString folder = withHomeFolder(typed);
    if (!baseFolder.isEmpty() && QDir::isRelativePath(folder))
        folder = QDir(baseFolder).filePath(folder);
    // The catalog knows a folder by one spelling only.
    folder = platform::withLastSlash(QDir::cleanPath(folder));

    const QSignalBlocker blocker(ui->cbPath);
    ui->cbPath->removeItem(ui->cbPath->findText(typed));
    ui->cbPath->removeItem(ui->cbPath->findText(folder));
    ui->cbPath->insertItem(0, folder);
    return folder;
}

void DlgFile::saveSettings()
{
    QStringList history;
    for (int i = 0; i < qMin(ui->cbPath->count(), maxHistory); ++i)
        history.append(ui->cbPath->itemText(i));
    QSettings &settings = AppSettings::instance()->settings();
    settings.setValue("File/History", history);
    settings.setValue("File/LastUsed", ui->cbLastUsed->isChecked());
    settings.setValue("File/geometry", saveGeometry());
}

void DlgFile::onExpand()
{
    if (!ui->cbPath->currentText().isEmpty())
        tree->setPathname(withHomeFolder(ui->cbPath->currentText()));
}

void DlgFile::onFavorite(const QString &path)
{
    ui->cbPath->setEditText(path);
    if (path != tree->currentPathname())
        onExpand();
}

void DlgFile::onEditTextChanged()
{
    ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(!ui->cbPath->currentText().isEmpty());
}

void DlgFile::onIndexChanged(int index)
{
    if (index >= 0 && ui->cbLastUsed->isChecked())
        tree->setPathname(ui->cbPath->itemText(index));
}

void DlgFile::onCreateFolder()
{
    onExpand();
    namingNewFolder = tree->newFolderAtCurrent().isValid();
}

void DlgFile::onTreeDataChanged(const QModelIndex &first, const QModelIndex &last, const QVector<int> &roles)
{
    if (first == last && roles.contains(Qt::DisplayRole) && std::exchange(namingNewFolder, false))
        onFavorite(tree->dirModel()->pathname(first));
}

#include "moc_dlgfile.cpp"
