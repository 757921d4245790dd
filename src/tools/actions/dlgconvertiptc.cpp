/*
 * Builds the form for the IPTC texts from a table and turns it into named parameters and back. The
 * editors are kept by dataset number in one map, which params(), setParams(), loadTemplate() and
 * showFieldsOf() walk through, while RowPanel handles the two check boxes and the mode. A change
 * in an editor goes out as settingsChanged(). Its menu request comes to showMenu(), which inserts
 * a placeholder or a ready text into that editor.
 */
#include "tools/actions/dlgconvertiptc.h"

#include "core/appsettings.h"
#include "items/templates/templatefieldtable.h"
#include "metadata/iptc/iptcfields.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "tools/metadata/fields/fieldmenu.h"
#include "tools/metadata/fields/iptceditors.h"
#include "tools/metadata/templates/dlgiptctemplate.h"
#include "widgets/notice.h"

#include <QGridLayout>

enum EditorKind { Line, List, Text };

struct EditorRow {
    int dataset;
    EditorKind kind;
    bool besideTheLast; // two short fields share a line
};

// The order here is the order on screen. A row with true goes into the second column beside the
// row before it, so the first row must be false, and two true rows in succession would share one
// cell. A dataset may stand here once, as it is the key of its editor in the map.
static const EditorRow editorRows[] = {
    { 120, Text, false },
    { 122, Line, false },
    { 105, Line, false },
    { 40, Text, false },
    { IptcKeywords, List, false },
    { 15, Line, false },
    { IptcSupplementalCategories, List, false },
    { IptcByline, Line, false },
    { 85, Line, true },
    { 110, Line, false },
    { 115, Line, true },
    { 116, Line, false },
    { IptcContact, List, false },
    { 7, Line, false },
    { 22, Line, true },
    { 65, Line, false },
    { 70, Line, true },
    { IptcContentLocationName, List, false },
    { 26, Line, false },
    { 90, Line, false },
    { 92, Line, true },
    { 95, Line, false },
    { 101, Line, true },
    { 100, Line, false },
    { 5, Line, true },
    { 103, Line, false },
};

// Both params() and setParams() build their keys here, so another form of the name would leave
// texts stored under the old one unread.
QString iptcParamName(int dataset)
{
    return QString("id_%1").arg(dataset);
}

DlgConvertIptc::DlgConvertIptc()
{
    auto *note = new QLabel(tr("Works only for JPEG, TIFF, PNG output format"), this);
    note->setAlignment(Qt::AlignCenter);
    addWide(note);
    auto *button = new QPushButton(tr("Load template..."), this);
    addWide(button);
    connect(button, &QPushButton::clicked, this, &DlgConvertIptc::loadTemplate);
    addEditors();

    addCheckBox("keepKeywords", tr("Keep and add new value\n (Keywords and supplemental categories)"), true);
    addCheckBox("replace", tr("Replace all values"));
    QComboBox *mode = addCombo("mode", tr("Mode:"),
        { tr("IPTC-IIM only"), tr("IPTC-IIM, update or create XMP"), tr("XMP only"),
            tr("XMP, update or create IPTC-IIM") });
    // The index of the chosen item arrives as the mode, and showFieldsOf() compares it with
    // IptcOnly and IptcAndXmp. The order of the items above must therefore follow those constants.
    connect(mode, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgConvertIptc::showFieldsOf);
}

void DlgConvertIptc::addEditors()
{
    // Shared by all editors but gone when this function ends, so an editor has to take what it
    // needs from it during init().
    QSettings settings(AppSettings::instance()->userDataFolder() + "iptc.ini", QSettings::IniFormat);
    auto *area = new QWidget(this);
    auto *layout = new QGridLayout(area);
    layout->setContentsMargins(0, 0, 0, 0);
    int row = 0;
    for (const EditorRow &next : editorRows) {
        IptcEditBase *editor = next.kind == Line ? static_cast<IptcEditBase *>(new IptcComboBox(area))
            : next.kind == List                  ? static_cast<IptcEditBase *>(new IptcListBox(area))
                                                 : new IptcMultiEditBox(area);
        editor->init(nullptr, next.dataset, settings);
        // Lists and long texts get at most seven lines of their own font, or the form would grow
        // too tall.
        if (next.kind != Line)
            editor->setMaximumHeight(editor->fontMetrics().lineSpacing() * 7);
        // The standard's codes have three characters.
        if (next.dataset == 15 || next.dataset == 26 || next.dataset == 100)
            editor->combo()->lineEdit()->setMaxLength(3);
        if (next.besideTheLast) {
            layout->addWidget(editor, row, 1);
        } else {
            // Looks ahead in the table: an editor takes both columns unless the next one wants the
            // second. The byline is followed by 85, which is marked true, so it spans one column;
            // 122 is followed by 105 and spans two. The test against the end keeps the last row
            // from reading past the table.
            const bool isShort = &next + 1 < std::end(editorRows) && (&next + 1)->besideTheLast;
            layout->addWidget(editor, ++row, 0, 1, isShort ? 1 : 2);
        }
        editors.insert(next.dataset, editor);
        connect(editor, &FieldEditor::hasChanged, this, &DlgConvertPanel::settingsChanged);
        connect(editor, &IptcEditBase::menuRequested, this, &DlgConvertIptc::showMenu);
    }
    addWide(area);
}

ProcessParams DlgConvertIptc::params() const
{
    ProcessParams params;
    for (auto editor = editors.begin(); editor != editors.end(); ++editor) {
        // Empty editors leave no parameter behind, so the result holds just the fields that have a
        // text.
        const QString text = (*editor)->text();
        if (!text.isEmpty())
            params[iptcParamName(editor.key())] = text;
    }
    // The base class contributes "keepKeywords", "replace" and "mode", whose controls were made
    // with its own functions.
    params.params += RowPanel::params().params;
    return params;
}

void DlgConvertIptc::setParams(const ProcessParams &params)
{
    for (auto editor = editors.begin(); editor != editors.end(); ++editor) {
        const QVariant text = params.value(iptcParamName(editor.key()));
        // An editor that already shows the text is left alone, so setting the same parameters
        // again does not clear and refill it.
        if (text.isValid() && text.toString() != (*editor)->text()) {
            (*editor)->clear();
            (*editor)->setText(text.toString());
        }
    }
    RowPanel::setParams(params);
}

// Some datasets have no place in XMP.
void DlgConvertIptc::showFieldsOf(int mode)
{
    // The two modes that start from IPTC-IIM show all fields; the others hide those without an XMP
    // counterpart. A hidden editor keeps its text, and params() still includes it.
    for (auto editor = editors.begin(); editor != editors.end(); ++editor)
        (*editor)->setVisible(mode == IptcOnly || mode == IptcAndXmp || iptcHasXmpMapping(editor.key()));
}

void DlgConvertIptc::loadTemplate()
{
    // The dialog runs its own event loop, in which this panel may be deleted. The guarded pointer
    // must be tested before any member is touched again.
    const QPointer<DlgConvertIptc> alive = this;
    const QString path
        = DlgIptcTemplate::getTemplate(this, AppSettings::instance()->userDataFolder(), false, nullptr, false);
    if (!alive || path.isEmpty())
        return;
    IptcFields fields;
    // The file is read before any editor is cleared, so a template that fails to load leaves the
    // form as it was.
    if (!fields.loadTemplate(path)) {
        showMessage(this, QCoreApplication::translate("DlgIptc", "Error"),
            QCoreApplication::translate("DlgIptc", "The template \"%1\" cannot be read.").arg(path),
            QMessageBox::Critical);
        return;
    }
    // The template replaces the whole form: what was typed before is cleared in each editor, the
    // hidden ones included.
    for (auto editor = editors.begin(); editor != editors.end(); ++editor) {
        (*editor)->clear();
        (*editor)->setText(fields.text(editor.key(), ";"));
    }
    emit settingsChanged();
}

void DlgConvertIptc::showMenu(int dataset, const QPoint &position)
{
    IptcEditBase *editor = editors.value(dataset);
    const QMap<int, QByteArray> placeholders = iptcFieldNameMap();
    QList<OtherField> others;
    // Offers the other fields as sources, but just those with a placeholder name, since the choice
    // below is written as that name in braces.
    for (const IptcFieldRow &field : iptcFieldTable) {
        if (field.dataset != dataset && placeholders.contains(field.dataset))
            others.append({ field.dataset, iptcFieldLabel(field.dataset), true, false });
    }
    // Read anew for each menu, so changes to the library file show up the next time it opens.
    IptcLibrary library;
    loadIptcLibrary(library, AppSettings::instance()->userDataFolder() + "iptc_library.json");
    const QString purpose = dataset == 120 ? "caption" : dataset == IptcKeywords ? "keywords" : "all";
    // The lambda holds copies of the editor's pointer and of the names, so it does not depend on
    // this function's local variables. For InsertFrom the choice carries a dataset number, which
    // is looked up and inserted as {name}; any other choice is inserted as it is.
    showFieldMenu(this, position, others, library, purpose, editor->combo(), [=](const FieldMenuChoice &choice) {
        if (choice.kind == FieldMenuChoice::InsertFrom)
            editor->insertText('{' + QString::fromLatin1(placeholders.value(choice.value.toInt())) + '}');
        else
            editor->insertText(choice.value.toString());
    });
}
