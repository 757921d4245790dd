// The dialog behind getSaveFileName(). It gives the name its extension before it asks about
// overwriting, so that the question is about the file that will be written.
#pragma once

#include "core/formatlists.h"

#include <QFileDialog>

class SaveFileDialog : public QFileDialog {
    Q_OBJECT

public:
    SaveFileDialog(QWidget *parent, const QString &suggestedPath, int formatIndex);

    int selectedFormat() const;
    void accept() override;

private:
    void fillFormats();
    void addOptionsButton();
    void selectFormat(int formatIndex);
    int formatFor(const QString &name) const;
    QString completeName(const QString &path);

    const bool classic;
    QVector<FormatEntry> formats;
};

// Asks for a name and a format. The user has agreed to overwrite the file if it exists. Empty on Cancel.
QString getSaveFileName(QWidget *parent, const QString &suggestedPath, int &formatIndex, bool saveCopy = false);
