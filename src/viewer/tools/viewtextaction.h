// The text tool: the user types straight into the view and drags the text to its place.
#pragma once

#include "core/settingshelper.h"
#include "viewer/tools/viewaction.h"

class QButtonGroup;
class QCheckBox;
class QDoubleSpinBox;
class QFontComboBox;
class MyColorButton;
class QToolButton;
class TextObject;

class ViewTextAction : public ViewAction {
    Q_OBJECT

public:
    ViewTextAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent = nullptr);
    ~ViewTextAction() override;

    bool hasResult() const override;
    void settle() override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void addFontControls();
    QToolButton *addStyleButton(const char *icon, const QString &name);
    void addAlignmentButtons();
    MyColorButton *addColorButton(const QString &name, bool alpha);
    QCheckBox *addCheckBox(const QString &name);
    void restoreSettings();
    void type(const QKeyEvent *key);
    void insertText(const QString &typed);
    void removeLetter();

    void onUpdate();
    void onEdit();
    void onApply();

    QFontComboBox *fontChoice;
    QDoubleSpinBox *sizeSpin;
    QToolButton *boldButton, *italicButton, *underlineButton, *strikeButton;
    QButtonGroup *alignments; // left, centre, right
    MyColorButton *textColorButton, *fillColorButton, *borderColorButton;
    QCheckBox *fillCheck, *borderCheck;
    TextObject *textObject;
    bool firstKey = true; // the text is still the placeholder
    SettingsHelper settings{ "TextAction" };
};
