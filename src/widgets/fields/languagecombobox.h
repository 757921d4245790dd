// The list of interface languages: automatic, English and every translation that is installed.
#pragma once

#include <QComboBox>

class LanguageComboBox : public QComboBox {
    Q_OBJECT

public:
    explicit LanguageComboBox(QWidget *parent = nullptr);

    // The folder defaults to "language" beside the program.
    void fillLanguages(const QString &current, const QString &folder = QString());
    // Empty for the automatic choice.
    QString currentLanguage() const;

signals:
    void languageChanged(const QString &name);
};
