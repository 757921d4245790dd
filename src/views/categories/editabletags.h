// The categories of the selected files as a row of chips, followed by a line in which more are typed or pasted.
// A view of the category panel, which carries out what it asks for. GUI thread.
#pragma once

#include "items/categories/mylineedit.h"

#include <QFrame>
#include <QPointer>

class FlowLayout;
class InfoCategoryView;

class TagWidget : public QWidget {
    Q_OBJECT

public:
    TagWidget(const QString &text, int id, int state, QWidget *parent = nullptr);

    void setState(int newState);
    QSize sizeHint() const override;

    const QString text;
    const int id; // 0 for a word that is no category

signals:
    void removeClicked();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;

private:
    QRect closeMark() const;

    int state; // a Qt::CheckState: whether all files carry it, or some
    bool hovered = false;
};

class TagEditLine : public MyLineEdit {
    Q_OBJECT

public:
    explicit TagEditLine(QWidget *parent = nullptr);

signals:
    void wordsPasted(const QStringList &words);

protected:
    void keyPressEvent(QKeyEvent *event) override;
};

class EditableTags : public QFrame {
    Q_OBJECT

public:
    explicit EditableTags(QWidget *parent = nullptr);

    void setSource(InfoCategoryView *panel);
    TagEditLine *inputLine() const { return input; }

    // False when there is such a chip already.
    bool addTag(const QString &text, int id, int state);
    TagWidget *findTag(const QString &text, int id) const;
    void addWords(const QStringList &words);

signals:
    void categoryRequested(int id, bool set);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private slots:
    void onTextChanged(const QString &text);
    void onTextEditingFinished();
    void onTextActivated(const QModelIndex &idx);
    void onFilesCleared();
    void onCategoryUpdated(const QHash<int, int> &list);
    void onCategoryChanged(int id, bool set);

private:
    void removeTag(TagWidget *chip);

    TagEditLine *input;
    FlowLayout *flow;
    QList<TagWidget *> chips;
    QPointer<InfoCategoryView> source;
};
