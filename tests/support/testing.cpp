/*
 * Collects the test classes, which register themselves before main() begins, and runs the one
 * named by the first argument. The rest are helpers for paths and files that the tests share. The
 * test object is created after the application and destroyed before it, so it can use widgets
 * throughout.
 */
#include "tests/support/testing.h"

#include "platform/process.h"

#include <QApplication>
#include <QDir>
#include <QMap>

#include <memory>

// Built on the first call, because registrations run during static initialization, whose order
// between source files is open.
static QMap<QString, QObject *(*)()> &registeredTests()
{
    static QMap<QString, QObject *(*)()> tests;
    return tests;
}

QString testing::dataPath(const QString &relativePath)
{
    return qEnvironmentVariable("VISTORIA_TEST_DATA") + '/' + relativePath;
}

QString testing::programPath(const QString &name)
{
    return QCoreApplication::applicationDirPath() + '/' + name;
}

QString testing::samplesFolder()
{
    return qEnvironmentVariable("VISTORIA_SAMPLES");
}

QByteArray testing::readFile(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

bool testing::writeFile(const QString &path, const QByteArray &content)
{
    QFile file(path);
    // write() may only fill a buffer, so a full disk can show up as late as flush().
    return QDir().mkpath(QFileInfo(path).path()) && file.open(QIODevice::WriteOnly)
        && file.write(content) == content.size() && file.flush();
}

bool testing::registerTest(const char *sourceFile, QObject *(*create)())
{
    // The name ends at the first dot, so "tests/tools/acquire/acquire_test.cpp" is run as
    // "acquire_test".
    registeredTests().insert(QFileInfo(sourceFile).baseName(), create);
    return true;
}

int main(int argc, char **argv)
{
    const auto create = argc > 1 ? registeredTests().value(argv[1]) : nullptr;
    if (!create || testing::dataPath({}) == "/") {
        fprintf(stderr, "usage: tests/support/isolated %s TEST [QtTest options]\ntests: %s\n", argv[0],
            qPrintable(registeredTests().keys().join(' ')));
        return 2;
    }

    platform::prepareProcess();
    QApplication application(argc, argv);
    platform::finishPreparation();

    QStringList arguments = QCoreApplication::arguments();
    // QtTest would take the test's name for the name of a test function.
    arguments.removeAt(1);
    const std::unique_ptr<QObject> test(create());
    return QTest::qExec(test.get(), arguments);
}
