// What every test file includes. A file "<subject>_test.cpp" holds one QtTest class and ends with
//
//     TEST_CLASS(SubjectTest)
//     #include "subject_test.moc"
//
// Each file runs as a process of its own, on a virtual screen and with an empty home folder.
#pragma once

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

namespace testing {

// A file or folder below tests/ of the source tree.
QString dataPath(const QString &relativePath);

// A program of this build: "vistoria", "zt" ...
QString programPath(const QString &name);

// The folder of other people's sample files (VISTORIA_SAMPLES), or empty when none is given.
QString samplesFolder();

QByteArray readFile(const QString &path);

// Makes the folders on the way too.
bool writeFile(const QString &path, const QByteArray &content);

// QtTest's own limit of five seconds is too short for a machine that compiles at the same time.
constexpr int patienceMs = 60000;

bool registerTest(const char *sourceFile, QObject *(*create)());

} // namespace testing

#undef QTRY_VERIFY
#define QTRY_VERIFY(condition) QTRY_VERIFY_WITH_TIMEOUT((condition), testing::patienceMs)
#undef QTRY_VERIFY2
#define QTRY_VERIFY2(condition, message) QTRY_VERIFY2_WITH_TIMEOUT((condition), (message), testing::patienceMs)
#undef QTRY_COMPARE
#define QTRY_COMPARE(actual, wanted) QTRY_COMPARE_WITH_TIMEOUT((actual), wanted, testing::patienceMs)

#define TEST_CLASS(Class)                                                                                              \
    static const bool registered = testing::registerTest(__FILE__, []() -> QObject * { return new Class; });
