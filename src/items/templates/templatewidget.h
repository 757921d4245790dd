// The editor for one template: a text box, the placeholder menu, and the presets that all editors share.
#pragma once

#include "items/templates/templatemenu.h"

#include <QPointer>
#include <QWidget>

#include <memory>

class QAbstractButton;
class QTextEdit;

namespace Ui {
class TemplateWidget;
}

class TemplateWidget : public QWidget {
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setPlainText USER true) // as dialogs store it

public:
    explicit TemplateWidget(QWidget *parent = nullptr);
    ~TemplateWidget() override;

    QString text() const;
    QTextEdit *textEdit() const;
    // `defaultText` is what the preset "Default" stands for.
    void setText(const QString &text, const QString &defaultText);
    // Takes the place of the editor's own button; may be null.
    void setInsertButton(QAbstractButton *button);
    void setPresetsVisible(bool visible);
    void setFileIndexEnabled(bool enabled) { setMenuFlag(TemplateMenuNoFileIndex, !enabled); }
    void setZoomEnabled(bool enabled) { setMenuFlag(TemplateMenuNoZoom, !enabled); }
    void setXmpEnabled(bool enabled) { setMenuFlag(TemplateMenuXmp, enabled); }
    // Stores the text under this name, in place of a preset that has it.
    void savePreset(const QString &name);

public slots:
    void onInsert();
    void onDel();
    void onSave();

private:
    void setPlainText(const QString &text);
    void onPreset(int index);
    void onTextChanged();
    void setMenuFlag(int flag, bool on) { menuFlags = on ? menuFlags | flag : menuFlags & ~flag; }

    std::unique_ptr<Ui::TemplateWidget> ui;
    QString defaultText;
    QPointer<QAbstractButton> insertButton;
    int menuFlags = TemplateMenuNoCounter | TemplateMenuNoFileIndex | TemplateMenuNoZoom;
    bool applyingPreset = false;
};
