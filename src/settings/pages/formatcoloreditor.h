// The colours of labels by extension or format. The controls edit the selected entry, or describe a new one.
#pragma once

#include "core/thumbappearance.h"

#include <QWidget>

#include <memory>

class QListWidgetItem;

namespace Ui {
class FormatColorEditor;
}

class FormatColorEditor : public QWidget {
    Q_OBJECT

public:
    explicit FormatColorEditor(QWidget *parent = nullptr);
    ~FormatColorEditor() override;

    void load(const ThumbAppearance &appearance);
    QVector<ColourLabelInfo> entries() const;

private:
    ColourLabelInfo describedEntry() const;
    void describe(const ColourLabelInfo &entry);
    QListWidgetItem *selectedItem() const;
    void renameSelected();
    void onSelectionChanged();
    void onAdd();

    std::unique_ptr<Ui::FormatColorEditor> ui;
    ColourLabelInfo blankEntry; // in the default colours
};
