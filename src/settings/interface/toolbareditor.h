// Edits the tool bars of browser and viewer. Until store(), all changes stay here.
#pragma once

#include "widgets/commands/toolbarmanager.h"

#include <QWidget>

#include <memory>

namespace Ui {
class ToolBarEditor;
}

class ToolBarEditor : public QWidget {
    Q_OBJECT

public:
    explicit ToolBarEditor(QWidget *parent = nullptr);
    ~ToolBarEditor() override;

    void load(bool viewerFirst);
    void store();

private:
    enum Window { Browser, Viewer };

    void takeFromDraft();
    void showBar();
    void keepShownBar();
    bool isStorable(const QString &text);
    void onSelectionChanged();
    void onEntryAdded();
    void onSetCmd();
    void onSetIcon();
    void onSetLabel();
    void onLoadToolBar();
    void onSaveToolBar();
    void onDefaultToolBar();

    std::unique_ptr<Ui::ToolBarEditor> ui;
    ToolBarEntries bars[2]; // by Window; the shown one is out of date until keepShownBar()
    int shown = Browser;
    ToolBarManager draft; // what the bars were taken from
};
