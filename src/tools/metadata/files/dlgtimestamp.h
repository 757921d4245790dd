// Sets, shifts or counts up the dates of files and of their EXIF data.
#pragma once

#include "items/model/itemselection.h"
#include "tools/metadata/files/newdate.h"

#include <QDialog>
#include <QHash>

#include <memory>

class QCheckBox;
class QLabel;
class SelectionSource;

namespace Ui {
class DlgTimestampClass;
}

class DlgTimestamp : public QDialog {
    Q_OBJECT

public:
    explicit DlgTimestamp(QWidget *parent = nullptr);
    ~DlgTimestamp() override;

    // Whether something was written.
    bool execForSelection(const SelectionSource &source);

private slots:
    void updateCurrent();
    void onUpdateDate();

private:
    struct Row {
        QCheckBox *box;
        QLabel *oldDate, *newDate;
        TimestampParams::Source source;
        int settingsBit;
    };

    using QDialog::exec;
    TimestampParams parameters() const;
    void readSettings();
    void writeSettings() const;
    void showFiles(const ItemSelection &files);
    void write(const ItemSelection &files);

    const std::unique_ptr<Ui::DlgTimestampClass> ui;
    const std::array<Row, 5> rows;
    FileDates dates;
    QHash<QString, int> places; // of the files in the selection, for the increment
    bool written = false;
};
