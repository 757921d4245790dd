// The dialog that lists the selected files in a table, with columns that the user builds from placeholders.
#pragma once

#include "items/model/selectionsource.h"

#include <QDialog>

#include <memory>
#include <optional>

class QLineEdit;
class QVBoxLayout;
struct ListingWriter;

namespace Ui {
class DlgFileListing;
}

class DlgFileListing : public QDialog {
    Q_OBJECT

public:
    explicit DlgFileListing(QWidget *parent);
    ~DlgFileListing() override;

    // True when the user has saved a listing.
    bool execFor(const SelectionSource &files);

private:
    void addLine(const QString &text);
    QStringList templateLines() const;
    std::optional<bool> run(const std::function<bool(ListingWriter &writer, const QStringList &items)> &write);
    QString chooseFile(const QString &folder);
    void onPreview();
    void onClipboard();

    std::unique_ptr<Ui::DlgFileListing> ui;
    SelectionSource source;
    QVBoxLayout *lines;
};

// One column: its template, with the menu of placeholders.
class ListingLine : public QWidget {
    Q_OBJECT

public:
    ListingLine(QWidget *parent, const QString &text);

    QString text() const;

private:
    void onMenu();
    void onDelete();

    class QToolButton *menuButton;
    QLineEdit *edit;
};
