// A line edit for a quick filter. Its owner connects the text signals.
#pragma once

#include <QLineEdit>

class SearchLineEdit : public QLineEdit {
    Q_OBJECT

public:
    explicit SearchLineEdit(QWidget *parent = nullptr);
};
