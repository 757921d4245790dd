// A path field with a history, newest first, a chooser button and the favourites. Paths are shown
// with native separators and handed out with "/".
#pragma once

#include <QWidget>

class QComboBox;
class QToolButton;

class MyFolderComboEdit : public QWidget {
    Q_OBJECT
    Q_PROPERTY(QStringList history READ history WRITE addHistory USER true)

public:
    explicit MyFolderComboEdit(QWidget *parent = nullptr);

    QString folder() const;
    // A typed path that is not in the list, then at most count entries; -1 takes all.
    QStringList history(int count = -1) const;
    void addHistory(const QStringList &paths);
    QComboBox *comboBox() const { return combo; }

    QString title; // of the chooser

public slots:
    void setFolder(const QString &folder);

signals:
    void folderChanged(const QString &folder);

protected:
    MyFolderComboEdit(QWidget *parent, bool withFavorites);
    virtual void onButton();

private:
    QComboBox *combo;
};

class MyFileComboEdit : public MyFolderComboEdit {
    Q_OBJECT

public:
    explicit MyFileComboEdit(QWidget *parent = nullptr);

signals:
    void filenameChanged(const QString &filename);

protected:
    void onButton() override;
};
