// A folder field with a chooser button and the favourites.
#pragma once

#include <QWidget>

class QLineEdit;

class MyFolderEdit : public QWidget {
    Q_OBJECT
    Q_PROPERTY(QString folder READ folder WRITE setFolder USER true)

public:
    explicit MyFolderEdit(QWidget *parent = nullptr);

    // With "/" separators.
    QString folder() const;
    QLineEdit *lineEdit() const { return edit; }
    // Before anything is created in it. False when no whole path stands there, of which the user has been told.
    bool checkFolder();

public slots:
    void setFolder(const QString &folder);

signals:
    void folderChanged(const QString &folder);

private:
    void onButton();

    QLineEdit *edit;
};
