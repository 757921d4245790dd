// Edits the label, parent, description, shortcut and "Don't export" flag of a category. GUI thread.
#pragma once

#include <QDialog>

#include <memory>

class SimpleCategoryModel;

namespace Ui {
class DlgKeywordProperties;
}

struct KeywordProperties {
    QString label;
    int category = -1; // its tag id; -1 for a new one
    int parent = -1;   // -1 for the top level
    QString description;
    bool hidden = false;
    QString shortcut; // in the portable form
};

class DlgKeywordProperties : public QDialog {
    Q_OBJECT

public:
    // False leaves the record as it was.
    static bool editProperties(QWidget *parent, KeywordProperties &record);

public slots:
    void accept() override;

private slots:
    void onParentChanged();

private:
    DlgKeywordProperties(QWidget *parent, const KeywordProperties &record);
    ~DlgKeywordProperties() override;

    KeywordProperties values() const;
    void showFirstParent();

    const std::unique_ptr<Ui::DlgKeywordProperties> ui;
    SimpleCategoryModel *const model;
    const KeywordProperties before;
};
