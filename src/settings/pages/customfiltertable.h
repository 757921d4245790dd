// The kinds of files in the filter "Custom": whether they are shown, what opens them, and their extensions.
#pragma once

#include <QTableWidget>

class MyThumbSettings;

class CustomFilterTable : public QTableWidget {
    Q_OBJECT

public:
    explicit CustomFilterTable(QWidget *parent = nullptr);

    // Both also take in the lists of the FileTypeManager.
    void load(const MyThumbSettings &settings);
    // True when files are of other kinds now.
    bool store(MyThumbSettings &settings) const;

private:
    void addVideoTable(int row);

    QTableWidget *videoTable = nullptr;
};
