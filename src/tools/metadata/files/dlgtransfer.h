// Fills chosen metadata fields of each selected file from templates.
#pragma once

#include "tools/metadata/files/transferfields.h"

#include <QDialog>

#include <memory>

class QDateTimeEdit;
class QLineEdit;
class SelectionSource;

namespace Ui {
class DlgTransfer;
}

// A field with its template, or with its date.
class TransferItem : public QWidget {
    Q_OBJECT

public:
    TransferItem(const TransferField &field, QWidget *parent);

    const TransferField &field;
    QString value() const;
    void setValue(const QString &text);

signals:
    void removed();

private:
    QLineEdit *text = nullptr;
    QDateTimeEdit *date = nullptr;
};

class DlgTransfer : public QDialog {
    Q_OBJECT

public:
    explicit DlgTransfer(QWidget *parent = nullptr);
    ~DlgTransfer() override;

    // Whether something was written.
    bool execForSelection(const SelectionSource &source);
    void accept() override;

private slots:
    void onAdd();
    void onClearAll();

private:
    using QDialog::exec;
    TransferItem *addField(const TransferField &field);
    QList<TransferItem *> items() const; // from top to bottom
    void updateButtons();
    bool transfer(const SelectionSource &source);

    const std::unique_ptr<Ui::DlgTransfer> ui;
};
