/*
 * Builds a plugin with the system's C++ compiler while the test runs, and checks that the library
 * finds its format, loads and saves with it. The plugin's source is a string, written to a file
 * just before. The library reads the folder during zovInit, so it is shut down, given the folder
 * and started again.
 */
#include "tests/libzov/judges.h"

// A format of one grey pixel: "!" and its level.
static const char pluginSource[] = R"(
#include "libzov/core/plugin.h"
static const ZOV_PLUGIN_SERVICES *zov;
static int load(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (getc(stream->file) != '!')
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header;
    zov->initImageHeader(&header);
    header.width = header.height = 1;
    header.bitCount = 8;
    if (int status = zov->loadBegin(ctx, &header))
        return status;
    *ctx->lineBuffer = getc(stream->file);
    const int status = zov->loadPutLines(ctx, 0, 0, 1);
    zov->loadEnd(ctx, 0, 8, nullptr);
    return status;
}
static int save(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    ZOV_SAVE_HEADER header;
    zov->initSaveHeader(&header);
    header.bitCount = 8;
    zov->saveBegin(ctx, &header);
    zov->saveGetLines(ctx, 0, 1);
    ZOV_STREAM *stream = zov->openStream(source, ZOV_STREAM_WRITE);
    fprintf(stream->file, "!%c", *header.lineBuffer);
    zov->saveEnd(ctx);
    return zov->closeStream(stream);
}
int zovGetPluginInfo(ZOV_PLUGIN_INFO *) { return 1; }
void zovSetPluginServices(const ZOV_PLUGIN_SERVICES *services) { zov = services; }
int zovGetFormatInfo(int index, ZOV_FORMAT *format)
{
    *format = { "dot", "One dot", "dot", ZOV_FORMAT_PROBED, load, save };
    return index == 0;
}
)";

class PluginTest : public JudgedTest {
    Q_OBJECT

private slots:
    void addsItsFormatBesideFilesThatAreNoPlugins()
    {
        // A file of two bytes with the right ending must neither stop the start nor count as a
        // format.
        QVERIFY(testing::writeFile("plugins/broken.so", "MZ") && testing::writeFile("dot.cpp", pluginSource));
        run("c++ -std=c++17 -shared -fPIC -I '" + testing::dataPath("../src") + "' dot.cpp -o plugins/dot.so");
        const int builtIn = zovGetNumberOfFormats();
        zovExit();
        zovSetPluginFolder(QFile::encodeName(QDir().absoluteFilePath("plugins")));
        zovInit(1, nullptr);
        QCOMPARE(zovGetNumberOfFormats(), builtIn + 1);

        // Without an ending in the name, the plugin has to recognise the file by its "!". The
        // level "A" then comes back as three equal channels and a full alpha.
        QVERIFY(testing::writeFile("unnamed", "!A"));
        ZovScopedBitmap bitmap;
        QCOMPARE(load("unnamed", &bitmap), ZOV_OK);
        QCOMPARE(rgbaOf(&bitmap), "AAA\xFF");
        QCOMPARE(zovSaveBitmap("copy.dot", &bitmap, nullptr), ZOV_OK);
        QCOMPARE(testing::readFile("copy.dot"), "!A");

        char path[ZOV_PATH_SIZE];
        // The name asked for ends in .dll, the file found in .so.
        QVERIFY(zovFindComponentFile("dot.dll", path));
        QCOMPARE(QString(path), QDir().absoluteFilePath("plugins/dot.so"));
        QVERIFY(!zovFindComponentFile("broken.dll"));
    }
};

TEST_CLASS(PluginTest)
#include "plugin_test.moc"
