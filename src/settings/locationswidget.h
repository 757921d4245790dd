// Where the settings, the catalog, the thumbnails and the user's other files are kept. Part of the
// first-start wizard and of the "Paths" tab.
#pragma once

#include "core/appsettings.h"
#include "widgets/formbinder.h"

#include <QWidget>

namespace Ui {
class LocationsWidget;
}

class LocationsWidget : public QWidget {
    Q_OBJECT

public:
    explicit LocationsWidget(QWidget *parent = nullptr);
    ~LocationsWidget() override;

    // Shows the places that the running program uses, with the buttons that lead there.
    void showCurrent(const StoreLocations &current);
    StoreLocations locations() const;
    // False, after a message, when a newly chosen folder can't be written.
    bool confirmWritable();
    void retranslate();

signals:
    void locationChanged();
    void openSettingsFolderRequested();
    void openCatalogFolderRequested();

private:
    void bind(FormBinder form, StoreLocations &places) const;
    void offerCustomFolder(QComboBox *combo, QAbstractButton *button, QString &folder);

    std::unique_ptr<Ui::LocationsWidget> ui;
    StoreLocations initial;
    StoreLocations edited; // only its folders are kept up to date
};
