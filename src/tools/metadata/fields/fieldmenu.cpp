#include "tools/metadata/fields/fieldmenu.h"

#include "items/templates/templatefieldtable.h"
#include "items/templates/templatemenu.h"
#include "tools/metadata/fields/valuecombo.h"
#include "widgets/themedmenu.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

static QString tr(const char *text)
{
    return QCoreApplication::translate("DlgIptc", text);
}

static QStringList texts(const QJsonValue &array)
{
    QStringList result;
    for (const QJsonValue &text : array.toArray())
        result.append(text.toString());
    return result;
}

void loadIptcLibrary(IptcLibrary &library, const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return;
    const QJsonObject root = QJsonDocument::fromJson(file.readAll()).object();
    for (auto entry = root.begin(); entry != root.end(); ++entry) {
        if (!entry->isObject()) {
            if (const QStringList added = texts(*entry); !added.isEmpty())
                library[entry.key()] = library[entry.key()].toStringList() + added;
            continue;
        }
        const QJsonObject members = entry->toObject();
        QVariantHash groups = library[entry.key()].toHash();
        for (auto group = members.begin(); group != members.end(); ++group) {
            if (const QStringList added = texts(*group); !added.isEmpty())
                groups[group.key()] = groups[group.key()].toStringList() + added;
        }
        if (!groups.isEmpty())
            library[entry.key()] = groups;
    }
}

namespace {

struct MenuBuilder {
    QWidget *receiver;
    std::function<void(const FieldMenuChoice &)> choose;

    QAction *add(QMenu *menu, const QString &text, FieldMenuChoice::Kind kind, const QVariant &value) const
    {
        QAction *action = menu->addAction(QString(text).replace('&', "&&"));
        QObject::connect(action, &QAction::triggered, receiver, [=, choose = choose] { choose({ kind, value }); });
        return action;
    }

    void addPlaceholders(QMenu *menu) const
    {
        QMenu *insert = createTemplateMenu(tr("Insert"), menu,
            { FieldFilename, FieldFilenameWithExt, FieldFilenameNumber, FieldDirectory, FieldFolderName,
                FieldAccessedDate, FieldCreationDate, FieldModifiedDate, FieldSize, FieldSizeB, FieldSizeKB,
                FieldAnnotation });
        menu->addMenu(insert);
        insert->addSeparator();
        for (QMenu *exif : templateExifMenus(insert))
            insert->addMenu(exif);
        QObject::connect(insert, &QMenu::triggered, receiver, [choose = choose](const QAction *action) {
            choose({ FieldMenuChoice::Placeholder, action->data() });
        });
    }

    void addFields(QMenu *menu, const QString &title, const QList<OtherField> &others, FieldMenuChoice::Kind kind) const
    {
        auto *fields = new ThemedMenu(title, menu);
        menu->addMenu(fields);
        for (const OtherField &field : others) {
            add(fields, field.label, kind, field.id)
                ->setEnabled(kind == FieldMenuChoice::CopyInto ? field.mayCopyInto : field.mayInsertFrom);
        }
    }

    void addTexts(QMenu *menu, const QStringList &texts) const
    {
        for (const QString &text : texts)
            add(menu, text, FieldMenuChoice::LibraryText, text);
    }

    void addLibrary(QMenu *menu, const IptcLibrary &library, const QString &purpose) const
    {
        QVariant entries = library.value(purpose);
        if (!entries.isValid() && purpose != "keywords")
            entries = library.value("all");
        if (!entries.isValid())
            return;
        auto *texts = new ThemedMenu(tr("Library"), menu);
        menu->addMenu(texts);
        menu->addSeparator();
        addTexts(texts, entries.toStringList());
        const QVariantHash groups = entries.toHash();
        QStringList names = groups.keys();
        names.sort(Qt::CaseInsensitive);
        for (const QString &name : qAsConst(names)) {
            auto *group = new ThemedMenu(QString(name).replace('&', "&&"), texts);
            texts->addMenu(group);
            addTexts(group, groups[name].toStringList());
        }
    }
};

} // namespace

void showFieldMenu(QWidget *parent, const QPoint &position, const QList<OtherField> &others, const IptcLibrary &library,
    const QString &purpose, ValueCombo *values, const std::function<void(const FieldMenuChoice &)> &choose)
{
    auto *menu = new ThemedMenu(parent);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const MenuBuilder builder{ parent, choose };
    builder.addPlaceholders(menu);
    if (!others.isEmpty())
        builder.addFields(menu, tr("Insert from"), others, FieldMenuChoice::InsertFrom);
    menu->addSeparator();
    if (std::any_of(others.begin(), others.end(), [](const OtherField &field) { return field.mayCopyInto; })) {
        builder.addFields(menu, tr("Copy into"), others, FieldMenuChoice::CopyInto);
        menu->addSeparator();
    }
    builder.addLibrary(menu, library, purpose);
    if (values) {
        QObject::connect(
            menu->addAction(tr("Edit history...")), &QAction::triggered, values, &ValueCombo::editValueList);
        QAction *sort = menu->addAction(tr("Sort alphabetically"));
        sort->setCheckable(true);
        sort->setChecked(values->isSorted());
        QObject::connect(sort, &QAction::toggled, values, &ValueCombo::setSorted);
    }
    menu->popup(position);
}
