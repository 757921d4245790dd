#include "core/extensions.h"

#include <QRegularExpression>

bool hasExtension(const QString &path, std::initializer_list<const char *> extensions)
{
    const int dot = path.lastIndexOf('.');
    return dot >= 0 && std::any_of(extensions.begin(), extensions.end(), [&](const char *extension) {
        return !QStringView(path).mid(dot + 1).compare(QLatin1String(extension), Qt::CaseInsensitive);
    });
}

QStringList typedExtensions(const QString &text)
{
    static const QRegularExpression separators("[\\s,;]+"), prefix("^[*.]+");
    QStringList extensions;
    for (QString extension : text.toLower().split(separators, Qt::SkipEmptyParts)) {
        if (!extension.remove(prefix).isEmpty())
            extensions.append(extension);
    }
    return extensions;
}
