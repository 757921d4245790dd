// The categories file: the category tree alone, written as text, JSON or XML and read back from text.
// The workers are local objects of their commands (catalogtransfer.h) and run once.
#pragma once

#include "platform/writeas.h"
#include "widgets/threadprogress.h"

#include <QHash>

#include <memory>

struct CategoryNode;
class QTextStream;

class MyExportCategoriesProcess : public MyProgressThreadBase {
public:
    // Takes a copy of the tree, which may change while the file is being written.
    explicit MyExportCategoriesProcess(const QString &path);
    ~MyExportCategoriesProcess() override;

    bool succeeded = false;

protected:
    void run() override;

private:
    void writeText(QTextStream &out) const;
    void writeJson(QTextStream &out) const;
    void writeXml(QTextStream &out) const;

    const QString path;
    const platform::WriteAs as;
    const std::unique_ptr<CategoryNode> tree;
};

class MyImportCategoriesProcess : public MyProgressThreadBase {
public:
    explicit MyImportCategoriesProcess(const QString &path)
        : path(path)
    {
    }

    bool succeeded = false;

    QHash<QString, QString> corrections; // the lines in braces, for the caller to hand to AutoCorrectManager

protected:
    void run() override;

private:
    const QString path;
};

// In quotation marks.
QString jsonString(const QString &text);
QString xmlText(const QString &text); // without the characters that no XML may hold

inline QString tabs(int count)
{
    return QString(count, '\t');
}
