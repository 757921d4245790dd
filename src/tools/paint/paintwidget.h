// The body of the paint editor: the tools and their settings beside the drawing surface. The controls show the
// selected item and change it; without one they are what the next item is made of. GUI thread.
#pragma once

#include "image/bitmap.h"
#include "tools/paint/paintitem.h"

#include <QPointer>
#include <QWidget>

#include <memory>

class PaintBitmapView;
class PaintImage;
class PaintText;
class QToolButton;
class SettingsHelper;
struct PaintPreset;
struct PaintTextEffects;

namespace Ui {
class PaintWidgetClass;
}

enum PaintToolKind {
    SelectTool,
    LineTool,
    RectangleTool,
    EllipseTool,
    TextTool,
    ImageTool,
    PencilTool,
    CalloutTool,
};

class PaintWidget : public QWidget {
    Q_OBJECT

public:
    explicit PaintWidget(QWidget *parent);
    ~PaintWidget() override;

    void setImage(const QString &fileName, const Bitmap &bitmap);
    // In the group of the paint editor, together with the window's geometry. Both take the same helper.
    void restoreSettings(SettingsHelper &helper);
    void saveSettings(SettingsHelper &helper);
    bool isModified() const;
    // The picture with the drawing in it; null when memory runs out.
    Bitmap result() const;

    // For the current tool, from the values of the controls. The caller owns it. Null for the select tool.
    PaintItem *createItem();
    PaintToolKind currentTool() const { return tool; }

    bool eventFilter(QObject *object, QEvent *event) override;

signals:
    void rejected();
    void accepted();
    void titleChangeRequest(const QString &title);

private:
    // paintwidget_controls.cpp
    void prepareControls();
    void connectTools();
    void connectItemControls();
    void onImageSetPosition();
    void createShortcuts();
    template <typename Class>
    void changeItem(const std::function<void(Class &)> &change);
    void fillLineModes();
    void fillLineStyles();
    void fillFillModes();
    void fillCallouts();

    // paintwidget.cpp
    void selectTool(PaintToolKind kind);
    void onSelect();
    void onPipette();
    void onSelectCycle();
    void setToolButtons(const PaintItem *item, QToolButton *other = nullptr);
    void updateSettingsPage(const PaintItem *item);
    void onSelectionChanged(PaintItem *item);
    void showItem(PaintItem *item);
    void showText(const PaintText &text);
    void selectCallout(const QString &file);
    void onPositionChanged(const QPoint &pixel);
    void onClicked(const QPoint &pixel);

    // paintwidget_items.cpp
    void applyFont(PaintText &text) const;
    PaintTextEffects textEffects() const;
    void onAddImage();
    QSize insertedSize(const PaintImage &image) const;
    void placeNewImage(PaintImage *image);
    void moveSelectedImage(PaintImage &image, int position);

    // paintwidget_presets.cpp
    void onPresetAdd();
    void onPresetMenu();
    void onPresetManage();
    void storePreset(const PaintPreset &preset);
    void applyPreset(const PaintPreset &preset);

    std::unique_ptr<Ui::PaintWidgetClass> ui;
    PaintBitmapView *view;
    Bitmap picture;
    PaintToolKind tool = SelectTool;
    QString imageFile;    // that the image tool inserts
    QString pictureFile;  // where the picture comes from
    bool loading = false; // the controls are being filled from an item
};

// A bare item of the tool's class; null for the select tool.
PaintItem *newPaintItem(PaintToolKind kind, const QString &imageFile = QString());

// The controls show the opacity in percent, the items count to 255.
inline int toAlpha(int percent)
{
    return percent * 255 / 100;
}

inline int toPercent(int alpha)
{
    return (alpha * 100 + 127) / 255;
}
