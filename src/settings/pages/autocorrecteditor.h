// The table of auto corrections, which always ends with an empty row to type into.
#pragma once

#include <QWidget>

#include <memory>

namespace Ui {
class AutoCorrectEditor;
}

class AutoCorrectEditor : public QWidget {
    Q_OBJECT

public:
    explicit AutoCorrectEditor(QWidget *parent = nullptr);
    ~AutoCorrectEditor() override;

    void load();
    // Writes the file too, but only after an edit.
    void store();

private:
    QString textAt(int row, int column) const;
    void keepEmptyLastRow();
    void onDeleteCurrent();

    std::unique_ptr<Ui::AutoCorrectEditor> ui;
    bool autoCorrectEdited = false;
};
