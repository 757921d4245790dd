// A field for a number with decimals, which takes a point and a comma for the same sign: people copy "52.5163" from
// web pages in every country, and many keypads know only the point. Forms use it wherever Qt has a QDoubleSpinBox.
#pragma once

#include <QDoubleSpinBox>

class DecimalSpinBox : public QDoubleSpinBox {
    Q_OBJECT

public:
    using QDoubleSpinBox::QDoubleSpinBox;

    double valueFromText(const QString &text) const override;
    QValidator::State validate(QString &text, int &cursor) const override;
    void fixup(QString &text) const override;

private:
    void readSigns(QString &text, int *cursor = nullptr) const;
};

// The text with "." as its decimal sign and no other. Of several signs the last one counts.
QString withDecimalPoint(const QString &number);
