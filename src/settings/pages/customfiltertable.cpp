#include "settings/pages/customfiltertable.h"

#include "core/extensions.h"
#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "core/product.h"

#include <QHeaderView>
#include <QStyledItemDelegate>

namespace {

enum Column { NameColumn, VisibleColumn, ThumbnailColumn, OpenColumn, ExtensionsColumn, ColumnCount };
enum OpenRole { OpenKindRole = Qt::UserRole, OpenActionRole };
constexpr int noOpenKind = -1;

using Kind = FileViewSettings::Kind;

const struct KindRow {
    const char *name;
    Kind bit;
    int openKind;
    bool hasThumbnail;
    uint category = 0; // of the FileTypeManager
    QStringList FileViewSettings::*list = nullptr;
} kindRows[] = {
    { QT_TRANSLATE_NOOP("CustomFilterTable", "Images"), Kind::Images, MyThumbSettings::OpenImage, true },
    { QT_TRANSLATE_NOOP("CustomFilterTable", "Audio"), Kind::Audio, MyThumbSettings::OpenAudio, false,
        FileTypeManager::Audio },
    { QT_TRANSLATE_NOOP("CustomFilterTable", "Video"), Kind::Video, MyThumbSettings::OpenVideo, true },
    { QT_TRANSLATE_NOOP("CustomFilterTable", "Text"), Kind::Text, MyThumbSettings::OpenText, true,
        FileTypeManager::Text },
    { "AI/PS/PDF", Kind::Documents, MyThumbSettings::OpenDocument, true, FileTypeManager::PostScript },
    { QT_TRANSLATE_NOOP("CustomFilterTable", "Archives"), Kind::Archives, MyThumbSettings::OpenArchive, false,
        FileTypeManager::Archive },
    { QT_TRANSLATE_NOOP("CustomFilterTable", "Folders"), Kind::Folders, noOpenKind, true },
    { QT_TRANSLATE_NOOP("CustomFilterTable", "Parent folder ('..')"), Kind::ParentFolder, noOpenKind, false },
    { QT_TRANSLATE_NOOP("CustomFilterTable", "All others files"), Kind::OtherFiles, MyThumbSettings::OpenOther, true },
    { QT_TRANSLATE_NOOP("CustomFilterTable", "Exclude"), Kind::Excluded, noOpenKind, true, 0,
        &FileViewSettings::custom1Ext },
    { QT_TRANSLATE_NOOP("CustomFilterTable", "Include"), Kind::Included, noOpenKind, true, 0,
        &FileViewSettings::custom2Ext },
};

const struct {
    const char *name;
    uint category;
} videoRows[] = {
    { "MPEG", FileTypeManager::Mpeg },
    { "Quicktime", FileTypeManager::QuickTime },
    { "AVI", FileTypeManager::Avi },
    { QT_TRANSLATE_NOOP("CustomFilterTable", "Other"), FileTypeManager::OtherVideo },
};

// By MyThumbSettings::OpenAction.
QStringList openActionNames()
{
    return { CustomFilterTable::tr("None"), CustomFilterTable::tr("Associated program"), product::name };
}

class ComboItemDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &index) const override
    {
        auto combo = new QComboBox(parent);
        combo->addItems(openActionNames());
        const int kind = index.data(OpenKindRole).toInt();
        if (kind == MyThumbSettings::OpenText || kind == MyThumbSettings::OpenArchive
            || kind == MyThumbSettings::OpenOther)
            combo->removeItem(MyThumbSettings::OpenInViewer);
        return combo;
    }

    void setEditorData(QWidget *editor, const QModelIndex &index) const override
    {
        static_cast<QComboBox *>(editor)->setCurrentIndex(index.data(OpenActionRole).toInt());
    }

    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override
    {
        const auto combo = static_cast<QComboBox *>(editor);
        if (combo->currentIndex() >= 0)
            model->setItemData(
                index, { { Qt::DisplayRole, combo->currentText() }, { OpenActionRole, combo->currentIndex() } });
    }
};

QTableWidgetItem *addCell(
    QTableWidget *table, int row, int column, const QString &text = {}, Qt::ItemFlags extraFlags = {})
{
    auto cell = new QTableWidgetItem(text);
    cell->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | extraFlags);
    table->setItem(row, column, cell);
    return cell;
}

void makeCheckable(QTableWidgetItem *cell, bool checked)
{
    cell->setFlags(cell->flags() | Qt::ItemIsUserCheckable);
    cell->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
}

void setUp(QTableWidget *table)
{
    table->verticalHeader()->hide();
    table->horizontalHeader()->setStretchLastSection(true);
    table->setSelectionMode(QAbstractItemView::SingleSelection);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    table->setWordWrap(false);
}

} // namespace

CustomFilterTable::CustomFilterTable(QWidget *parent)
    : QTableWidget(std::size(kindRows), ColumnCount, parent)
{
    setUp(this);
    setHorizontalHeaderLabels({ "", tr("Visible"), tr("Show as \nThumbnail"), tr("Open with"), tr("Extensions") });
    setAlternatingRowColors(true);
    setEditTriggers(CurrentChanged | SelectedClicked);
    setHorizontalScrollMode(ScrollPerPixel);
    setVerticalScrollMode(ScrollPerPixel);
    setItemDelegateForColumn(OpenColumn, new ComboItemDelegate(this));
}

void CustomFilterTable::load(const MyThumbSettings &settings)
{
    for (int row = 0; row < rowCount(); ++row) {
        const KindRow &kind = kindRows[row];
        addCell(this, row, NameColumn, tr(kind.name));
        makeCheckable(addCell(this, row, VisibleColumn), settings.view.customFilter & kind.bit);
        QTableWidgetItem *thumbnail = addCell(this, row, ThumbnailColumn);
        if (kind.hasThumbnail)
            makeCheckable(thumbnail, settings.view.thumbnailFilter & kind.bit);

        if (kind.openKind == noOpenKind) {
            addCell(this, row, OpenColumn);
        } else {
            const int action = settings.openAction[kind.openKind];
            QTableWidgetItem *open
                = addCell(this, row, OpenColumn, openActionNames().value(action), Qt::ItemIsEditable);
            open->setData(OpenKindRole, kind.openKind);
            open->setData(OpenActionRole, action);
        }

        if (kind.category)
            addCell(this, row, ExtensionsColumn, FileTypeManager::instance()->extensions(kind.category),
                Qt::ItemIsEditable);
        else if (kind.list)
            addCell(this, row, ExtensionsColumn, (settings.view.*kind.list).join(' '), Qt::ItemIsEditable);
        else
            addCell(this, row, ExtensionsColumn);
        if (kind.bit == Kind::Video)
            addVideoTable(row);
    }
    // Images are always shown.
    for (int column : { NameColumn, VisibleColumn, ThumbnailColumn })
        item(0, column)->setFlags(item(0, column)->flags() & ~Qt::ItemIsEnabled);
    for (int column = 0; column < ExtensionsColumn; ++column)
        resizeColumnToContents(column);
}

void CustomFilterTable::addVideoTable(int row)
{
    videoTable = new QTableWidget(std::size(videoRows), 2);
    setUp(videoTable);
    videoTable->horizontalHeader()->hide();
    videoTable->setEditTriggers(AllEditTriggers);
    for (int i = 0; i < videoTable->rowCount(); ++i) {
        addCell(videoTable, i, 0, tr(videoRows[i].name))->setFlags(Qt::ItemIsEnabled);
        addCell(videoTable, i, 1, FileTypeManager::instance()->extensions(videoRows[i].category), Qt::ItemIsEditable);
    }
    videoTable->resizeColumnToContents(0);
    videoTable->resizeRowsToContents();
    setCellWidget(row, ExtensionsColumn, videoTable);
    setRowHeight(row, videoTable->verticalHeader()->length() + 4);
}

bool CustomFilterTable::store(MyThumbSettings &settings) const
{
    FileTypeManager *types = FileTypeManager::instance();
    bool haveChanged = false;
    const auto storeCategory = [&](uint category, const QString &extensions) {
        const QString before = types->extensions(category);
        types->addExtensions(category, extensions);
        haveChanged |= types->extensions(category) != before;
    };
    settings.view.customFilter = settings.view.thumbnailFilter = 0;
    for (int row = 0; row < rowCount(); ++row) {
        const KindRow &kind = kindRows[row];
        if (item(row, VisibleColumn)->checkState() == Qt::Checked)
            settings.view.customFilter |= kind.bit;
        if (item(row, ThumbnailColumn)->checkState() == Qt::Checked)
            settings.view.thumbnailFilter |= kind.bit;
        if (kind.openKind != noOpenKind)
            settings.openAction[kind.openKind] = item(row, OpenColumn)->data(OpenActionRole).toInt();

        const QString extensions = item(row, ExtensionsColumn)->text();
        if (kind.category)
            storeCategory(kind.category, extensions);
        else if (kind.list)
            settings.view.*kind.list = typedExtensions(extensions);
    }
    for (int i = 0; i < videoTable->rowCount(); ++i)
        storeCategory(videoRows[i].category, videoTable->item(i, 1)->text());
    return haveChanged;
}

#include "moc_customfiltertable.cpp"
