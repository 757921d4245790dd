// The panel's menus and templates: what fills a field without typing.
#include "core/appsettings.h"
#include "items/templates/templatefieldtable.h"
#include "metadata/writing/xmpfields.h"
#include "tools/metadata/fields/xmpeditors.h"
#include "tools/metadata/templates/dlgiptctemplate.h"
#include "tools/metadata/xmp/editxmpwidget.h"
#include "tools/metadata/xmp/xmptemplate.h"
#include "ui_editxmpwidget.h"
#include "widgets/notice.h"
#include "widgets/themedmenu.h"

#include <QMessageBox>

void EditXMPWidget::onMenuRequested(const QString &id, const QPoint &pt)
{
    XmpEditBase *editor = editors.value(id);
    if (!editor)
        return;
    // Not every field has a placeholder that could stand for it.
    const auto mayBeSource = [this](const QString &key) {
        return !usePlaceholders() || !templateFieldNameForXmpPath(key.toLatin1()).isEmpty();
    };
    QList<OtherField> others;
    for (auto other = editors.begin(); !compact && other != editors.end(); ++other) {
        if (*other != editor) {
            const QString label = QStringLiteral("%1  [%2]").arg((*other)->fieldName(), other.key());
            others.append({ other.key(), label, mayBeSource(other.key()), mayBeSource(id) });
        }
    }
    const QString purpose = id == "dc.description" ? "caption" : id == "dc.subject" ? "keywords" : "all";
    showFieldMenu(this, pt, others, keywordLibrary, purpose, editor->combo(), [=](const FieldMenuChoice &choice) {
        if (choice.kind == FieldMenuChoice::InsertFrom)
            copyField(id, choice.value.toString());
        else if (choice.kind == FieldMenuChoice::CopyInto)
            copyField(choice.value.toString(), id);
        else if (choice.kind == FieldMenuChoice::Placeholder)
            insertText(id, textForPlaceholder(id, choice.value.toString()));
        else
            insertText(id, choice.value.toString());
    });
}

QString EditXMPWidget::textForPlaceholder(const QString &key, const QString &placeholder) const
{
    return usePlaceholders() ? placeholder : expandPlaceholder(key, placeholder);
}

void EditXMPWidget::insertText(const QString &key, const QString &text)
{
    if (XmpEditBase *editor = editors.value(key))
        editor->insertText(text);
}

void EditXMPWidget::copyField(const QString &target, const QString &source)
{
    if (usePlaceholders())
        insertText(target, '{' + QString::fromLatin1(templateFieldNameForXmpPath(source.toLatin1())) + '}');
    else
        insertText(target, editors[source]->value().toStringList().join("; "));
}

void EditXMPWidget::showDateMenu()
{
    const std::pair<const char *, const char *> sources[] = {
        { "Current", "" },
        { "File create date", "{Creation Date [ISO]}" },
        { "File modified date", "{Modified Date [ISO]}" },
        { "EXIF date taken", "{EXIF:Date Taken [ISO]}" },
        { "EXIF date digitized", "{EXIF:Date Digitized [ISO]}" },
        { "EXIF date modified", "{EXIF:Date [ISO]}" },
    };
    auto *menu = new ThemedMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const auto &[text, placeholder] : sources) {
        connect(menu->addAction(text), &QAction::triggered, this, [this, placeholder = placeholder] {
            const QString date = *placeholder ? textForPlaceholder("photoshop.DateCreated", placeholder)
                                              : QDateTime::currentDateTime().toString(Qt::ISODate);
            ui->leDateCreated->setText(date);
            touch("photoshop.DateCreated");
        });
    }
    menu->popup(ui->tbDateCreated->mapToGlobal(ui->tbDateCreated->rect().topRight()));
}

// A list of the template is added to the values that the panel shows.
static QVariantMap merged(QVariantMap values, const QVariantMap &added)
{
    QStringList keywords = keywordsOfValues(values) + keywordsOfValues(added);
    keywords.removeDuplicates();
    for (auto entry = added.begin(); entry != added.end(); ++entry) {
        QStringList texts = entry->toStringList();
        if (texts.size() > 1) {
            texts = values[entry.key()].toStringList() + texts;
            texts.removeAll(QString());
            texts.removeDuplicates();
            values[entry.key()] = texts;
        } else {
            values[entry.key()] = *entry;
        }
    }
    values[allKeywordsKey] = keywords;
    return values;
}

void EditXMPWidget::loadTemplate()
{
    bool merge = false;
    const QPointer<EditXMPWidget> alive = this;
    const QString path
        = DlgIptcTemplate::getTemplate(this, AppSettings::instance()->userDataFolder(), false, &merge, true);
    if (!alive || path.isEmpty())
        return;
    QVariantMap values;
    if (!readXmpTemplate(path, values)) {
        showMessage(this, tr("Error"), tr("The template \"%1\" cannot be read.").arg(path), QMessageBox::Critical);
        return;
    }
    setValues(merge ? merged(this->values(), values) : values);
    emit hasChanged(true);
}
