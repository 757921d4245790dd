// The XMP editor: the XMP field panel beside a preview.
#pragma once

#include "tools/metadata/metadatadialog.h"

#include <QVariantMap>

#include <memory>

namespace Ui {
class DlgEditXMP;
}

class DlgEditXMP : public MetadataDialog {
    Q_OBJECT

public:
    explicit DlgEditXMP(QWidget *parent = nullptr);
    ~DlgEditXMP() override;

protected:
    void readSettings(const QSettings &settings) override;
    void saveSettings(QSettings &settings) override;
    void setMultipleSelectionEnabled(bool enabled) override;
    bool readFile(const QString &path) override;
    bool readMetadata(const ZOV_METADATA_BLOCK *blocks) override;
    void showMetadata() override;
    void clearFields() override;
    bool checkRequired() override;
    bool writeFiles(const ItemSelection &files, bool all) override;
    MetadataEdits::Change pictureChange() const override;
    void loadTemplate() override;
    bool saveTemplate(const QString &path) override;

private:
    QVariantMap changedValues() const;
    int writeFlags() const;

    const std::unique_ptr<Ui::DlgEditXMP> ui;
    QVariantMap fileValues;
};
