// The presets of the paint tools.
#include "tools/paint/paintwidget.h"
#include "ui_paintwidget.h"

#include "tools/paint/dlgpresetsmanage.h"
#include "tools/paint/paintimage.h"
#include "tools/paint/paintpresets.h"
#include "tools/paint/painttext.h"
#include "widgets/notice.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QMenu>

// The pencil has no presets.
static const struct {
    PaintToolKind kind;
    const char *name;
} presetTools[] = { { LineTool, "Line" }, { RectangleTool, "Rectangle" }, { EllipseTool, "Ellipse" },
    { TextTool, "Text" }, { ImageTool, "Image" }, { CalloutTool, "Callout" } };

static QString nameOfTool(PaintToolKind kind)
{
    for (const auto &tool : presetTools) {
        if (tool.kind == kind)
            return tool.name;
    }
    return QString();
}

static PaintToolKind toolOfName(const QString &name)
{
    for (const auto &tool : presetTools) {
        if (name == tool.name)
            return tool.kind;
    }
    return SelectTool;
}

// Empty after Cancel. A null flag hides the question about the colours.
static QString askPresetName(QWidget *parent, const QList<PaintPreset> &presets, bool *withColors)
{
    const QPointer<QDialog> dialog = new QDialog(parent, Qt::WindowTitleHint | Qt::WindowCloseButtonHint);
    dialog->setWindowTitle(PaintWidget::tr("Preset name"));
    auto *name = new QComboBox;
    name->setEditable(true);
    for (const PaintPreset &preset : presets)
        name->addItem(preset.name);
    name->setCurrentIndex(-1);
    name->clearEditText();
    auto *includeColor = new QCheckBox(PaintWidget::tr("Include color"));
    includeColor->setChecked(true);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);

    auto *form = new QFormLayout(dialog);
    form->addRow(PaintWidget::tr("Name:"), name);
    if (withColors)
        form->addRow(includeColor);
    else
        delete includeColor;
    form->addRow(buttons);
    if (dialog->exec() != QDialog::Accepted || !dialog) {
        delete dialog;
        return QString();
    }
    if (withColors)
        *withColors = includeColor->isChecked();
    const QString chosen = name->currentText();
    delete dialog;
    return chosen;
}

void PaintWidget::onPresetAdd()
{
    const std::unique_ptr<PaintItem> item(createItem());
    const QString toolName = nameOfTool(tool);
    if (!item || toolName.isEmpty())
        return;
    bool withColors = true;
    const QPointer<PaintWidget> alive = this;
    const QString name = askPresetName(this, readPaintPresets(), tool == ImageTool ? nullptr : &withColors);
    if (!alive || name.isEmpty())
        return;
    PaintPreset preset{ name, toolName, item->properties(withColors) };
    if (tool == ImageTool)
        preset.properties["filename"] = imageFile;
    storePreset(preset);
}

void PaintWidget::storePreset(const PaintPreset &preset)
{
    QList<PaintPreset> presets = readPaintPresets();
    const auto same = std::find_if(
        presets.begin(), presets.end(), [&](const PaintPreset &other) { return other.name == preset.name; });
    if (same != presets.end())
        *same = preset;
    else
        presets.prepend(preset);
    if (writePaintPresets(presets))
        ui->tbPresets->setEnabled(true);
    else
        showMessage(this, windowTitle(), tr("The preset could not be saved."));
}

void PaintWidget::onPresetMenu()
{
    const QList<PaintPreset> presets = readPaintPresets();
    if (presets.isEmpty())
        return;
    const QString filter = nameOfTool(tool);
    const QPointer<PaintWidget> alive = this;
    QMenu menu;
    for (int i = 0; i < presets.size(); ++i) {
        if (filter.isEmpty() || presets[i].tool == filter)
            menu.addAction(QString(presets[i].name).replace('&', "&&"))->setData(i);
    }
    if (menu.isEmpty())
        return;
    const QAction *chosen = menu.exec(ui->tbPresets->mapToGlobal(ui->tbPresets->rect().bottomRight()));
    if (alive && chosen)
        applyPreset(presets[chosen->data().toInt()]);
}

void PaintWidget::applyPreset(const PaintPreset &preset)
{
    const PaintToolKind kind = toolOfName(preset.tool);
    const QString file = preset.properties["filename"].toString();
    std::unique_ptr<PaintItem> prototype(newPaintItem(kind, file));
    if (!prototype)
        return;
    prototype->setProperties(preset.properties);
    if (auto *image = qobject_cast<PaintImage *>(prototype.get())) {
        if (image->image.isNull())
            return;
        imageFile = file;
        prototype.release();
        placeNewImage(image);
        return;
    }

    tool = kind;
    // A preset without colours keeps the chosen ones.
    if (auto *colors = dynamic_cast<PaintColorObject *>(prototype.get()); colors && !colors->color.isValid())
        colors->color = ui->color2->first();
    if (auto *filled = dynamic_cast<PaintFillObject *>(prototype.get()); filled && !filled->fillColor.isValid())
        filled->fillColor = ui->color2->second();
    if (auto *text = qobject_cast<PaintText *>(prototype.get()); text && !text->color.isValid())
        text->setColor(ui->color2->first());
    view->setCreateMode();
    onSelectionChanged(prototype.get());
}

void PaintWidget::onPresetManage()
{
    const QPointer<DlgPresetsManage> dialog = new DlgPresetsManage(this);
    dialog->editPresets();
    delete dialog;
}
