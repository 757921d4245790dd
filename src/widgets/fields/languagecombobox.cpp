#include "widgets/fields/languagecombobox.h"

#include <QTranslator>

static const char *englishName(const QString &code)
{
    static const struct {
        const char *code, *name;
    } languages[] = {
        { "bg", QT_TRANSLATE_NOOP("Language", "Bulgarian") },
        { "ca", QT_TRANSLATE_NOOP("Language", "Catalan") },
        { "cs", QT_TRANSLATE_NOOP("Language", "Czech") },
        { "da", QT_TRANSLATE_NOOP("Language", "Danish") },
        { "de", QT_TRANSLATE_NOOP("Language", "German") },
        { "el_GR", QT_TRANSLATE_NOOP("Language", "Greek") },
        { "en_US", QT_TRANSLATE_NOOP("Language", "English") },
        { "et", QT_TRANSLATE_NOOP("Language", "Estonian") },
        { "es", QT_TRANSLATE_NOOP("Language", "Spanish") },
        { "eu", QT_TRANSLATE_NOOP("Language", "Basque") },
        { "fi", QT_TRANSLATE_NOOP("Language", "Finnish") },
        { "fr", QT_TRANSLATE_NOOP("Language", "French") },
        { "gl", QT_TRANSLATE_NOOP("Language", "Galician") },
        { "hu", QT_TRANSLATE_NOOP("Language", "Hungarian") },
        { "hy", QT_TRANSLATE_NOOP("Language", "Armenian") },
        { "it", QT_TRANSLATE_NOOP("Language", "Italian") },
        { "ja", QT_TRANSLATE_NOOP("Language", "Japanese") },
        { "ka", QT_TRANSLATE_NOOP("Language", "Georgian") },
        { "ko", QT_TRANSLATE_NOOP("Language", "Korean") },
        { "mk", QT_TRANSLATE_NOOP("Language", "Macedonian") },
        { "no", QT_TRANSLATE_NOOP("Language", "Norwegian") },
        { "nl", QT_TRANSLATE_NOOP("Language", "Dutch") },
        { "pl", QT_TRANSLATE_NOOP("Language", "Polish") },
        { "pt_BR", QT_TRANSLATE_NOOP("Language", "Portuguese - Brazil") },
        { "pt", QT_TRANSLATE_NOOP("Language", "Portuguese - Portugal") },
        { "pt_PT", QT_TRANSLATE_NOOP("Language", "Portuguese - Portugal") },
        { "ro", QT_TRANSLATE_NOOP("Language", "Romanian") },
        { "ru", QT_TRANSLATE_NOOP("Language", "Russian") },
        { "sk", QT_TRANSLATE_NOOP("Language", "Slovak") },
        { "sr", QT_TRANSLATE_NOOP("Language", "Serbian") },
        { "sl", QT_TRANSLATE_NOOP("Language", "Slovenian") },
        { "sv", QT_TRANSLATE_NOOP("Language", "Swedish") },
        { "tr", QT_TRANSLATE_NOOP("Language", "Turkish") },
        { "uk_UA", QT_TRANSLATE_NOOP("Language", "Ukrainian") },
        { "uk", QT_TRANSLATE_NOOP("Language", "Ukrainian") },
        { "zh_CN", QT_TRANSLATE_NOOP("Language", "Chinese Simplified") },
        { "zh_TW", QT_TRANSLATE_NOOP("Language", "Chinese Traditional") },
        { "he", QT_TRANSLATE_NOOP("Language", "Hebrew") },
    };
    for (const auto &language : languages) {
        if (code == language.code)
            return language.name;
    }
    return nullptr;
}

static QString nativeName(const QString &translationFile, const char *name)
{
    QTranslator translator;
    const QString native = translator.load(translationFile) ? translator.translate("Language", name) : QString();
    return native.isEmpty() ? QString(name) : native;
}

static QIcon flagIcon(const QString &code)
{
    return QIcon(":/lumora/Resources/lang_" + code + ".png");
}

LanguageComboBox::LanguageComboBox(QWidget *parent)
    : QComboBox(parent)
{
    connect(this, qOverload<int>(&QComboBox::currentIndexChanged), this,
        [this] { emit languageChanged(currentLanguage()); });
}

void LanguageComboBox::fillLanguages(const QString &current, const QString &folder)
{
    struct Entry {
        QString text, code;
    };
    QMap<QString, Entry> byEnglishName;
    const QString prefix = "lumora_";
    const QDir directory(folder.isEmpty() ? QCoreApplication::applicationDirPath() + "/language" : folder);
    for (const QFileInfo &file : directory.entryInfoList({ prefix + "*.qm" }, QDir::Files)) {
        const QString code = file.completeBaseName().mid(prefix.size());
        if (const char *name = englishName(code))
            byEnglishName[name] = { QString("%1 (%2)").arg(name, nativeName(file.filePath(), name)), code };
        else
            byEnglishName[code] = { code, code };
    }

    addItem(QCoreApplication::translate("Language", "<Autodetect>"), QString(""));
    addItem(flagIcon("en"), "English", "en");
    for (const Entry &entry : qAsConst(byEnglishName))
        addItem(flagIcon(entry.code), entry.text, entry.code);
    setCurrentIndex(std::max(0, findData(current)));
    if (byEnglishName.isEmpty()) {
        setItemText(currentIndex(), "English");
        setItemData(currentIndex(), current); // its translation may come back
        setEnabled(false);
        setToolTip(QCoreApplication::translate("Language", "Other languages than English need a translation (%1) in %2")
                       .arg(prefix + "de.qm", directory.path()));
    }
}

QString LanguageComboBox::currentLanguage() const
{
    return currentData().toString();
}

#include "moc_languagecombobox.cpp"
