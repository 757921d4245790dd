// One row of the search dialog: a condition in words and widgets. A search keeps the condition when the row has gone.
#pragma once

#include <QWidget>

#include <memory>

class MyChoiceLink;
class QHBoxLayout;
class SearchItem;

class SearchField : public QWidget {
    Q_OBJECT

public:
    ~SearchField() override;

    SearchItem &condition() const { return *item; }
    std::shared_ptr<const SearchItem> sharedCondition() const { return item; }
    // Between the widgets and the condition, which is only brought up to date when it is needed.
    virtual void setFromItem() = 0;
    virtual void storeToItem() = 0;
    // From left to right. With the operator.
    const QVector<QWidget *> &controls() const { return widgets; }
    void focusEditor();

protected:
    struct Choice {
        const char *text;
        int op;
    };

    explicit SearchField(std::unique_ptr<SearchItem> item);

    MyChoiceLink *addOperator(std::initializer_list<Choice> choices);
    void showOperator();
    void storeOperator();
    void addToLayout(QWidget *widget);
    void endLayout();

    const std::shared_ptr<SearchItem> item;
    MyChoiceLink *link = nullptr;

private slots:
    void onDelete();

private:
    QVector<int> operators; // by the link's choices
    QVector<QWidget *> widgets;
    QHBoxLayout *row;
};

// Null for a key that stands for no field. The row joins the container's layout.
SearchField *createSearchField(const QString &key, QWidget *container);
