// The "Metadata" page: what the catalog exchanges with the files, sidecars, encodings and colour labels.
#pragma once

#include "settings/dlgsettingspanel.h"
#include "widgets/formbinder.h"

#include <memory>

class QLineEdit;
struct MetadataUpdateOptions;

namespace Ui {
class DlgSettingsKeywordsClass;
}

class DlgSettingsKeywords : public DlgSettingsPanel {
    Q_OBJECT

public:
    explicit DlgSettingsKeywords(QWidget *parent = nullptr);
    ~DlgSettingsKeywords() override;

    QString title() const override;
    void load() override;
    void store() override;

private:
    struct LabelEdits {
        QLineEdit *name, *read, *write;
    };

    void addLabelRows();
    void bind(FormBinder form);
    void bindExport(FormBinder form, MetadataUpdateOptions &options);

    std::unique_ptr<Ui::DlgSettingsKeywordsClass> ui;
    QList<LabelEdits> labelEdits; // from label 1 on
};
