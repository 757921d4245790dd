// Build tool: draws the pictures that icons.txt lists, and a resource list of them.
//
//     rendericons TABLE light|dark OUTPUT-FOLDER

#include <QDir>
#include <QGuiApplication>
#include <QMap>
#include <QPainter>
#include <QRegularExpression>
#include <QSvgRenderer>

namespace {

// The table's folder holds the own/ drawings, iconFolder is the root of a theme, and ink is the
// colour where a layer names none.
struct Theme {
    QString tableFolder, iconFolder, ink;
};

[[noreturn]] void fail(const QString &problem)
{
    fprintf(stderr, "rendericons: error: %s\n", qPrintable(problem));
    exit(1);
}

// An unreadable file ends the tool, so callers have no error to check.
QString readText(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        fail("cannot read " + path);
    return QString::fromUtf8(file.readAll());
}

// The drawing that was made for this size comes first: its lines lie on whole pixels.
QString findThemeIcon(const Theme &theme, const QString &name, int side)
{
    // A name with a slash is a path below the theme's root and skips the search by size.
    if (name.contains('/'))
        return QString("%1/%2.svg").arg(theme.iconFolder, name);
    // A 16 pixel cell tries the 16 drawings first, a 24 or 48 pixel one the 22 drawings; the other
    // size is the fallback.
    const QStringList sizes = side < 20 ? QStringList{ "16", "22" } : QStringList{ "22", "16" };
    for (const QString &size : sizes) {
        for (const char *kind : { "actions", "places", "status", "devices" }) {
            const QString path = QString("%1/%2/%3/%4.svg").arg(theme.iconFolder, kind, size, name);
            if (QFile::exists(path))
                return path;
        }
    }
    fail("the icon theme has no " + name);
}

// The words are the drawing's name and its arguments. "flag/de" reads de.svg from the flag folder,
// "own/disk" reads own/disk.svg beside the table, and other names go through findThemeIcon().
QString drawingOf(const Theme &theme, const QStringList &words, int side)
{
    const QString &name = words.first();
    if (name.startsWith("flag/"))
        return readText("/usr/share/iso-flags-svg/country-4x3/" + name.mid(5) + ".svg");
    if (name.startsWith("own/")) {
        QString drawing = readText(theme.tableFolder + '/' + name + ".svg");
        // Argument 1 fills $1 and so on. Underscores stand for spaces, because the table is split
        // at spaces.
        for (int i = 1; i < words.size(); ++i)
            drawing.replace('$' + QString::number(i), QString(words[i]).replace('_', ' '));
        // Comes after the arguments, so an argument may itself be $ink.
        return drawing.replace("$ink", theme.ink);
    }
    static const QRegularExpression textColor(R"(\.ColorScheme-Text\s*\{[^}]*\})");
    const QString drawing = readText(findThemeIcon(theme, name, side));
    // The style rule is replaced as a whole. "name,#ff0000" draws in red, "name" alone in the
    // theme's ink.
    return QString(drawing).replace(textColor, ".ColorScheme-Text { color:" + words.value(1, theme.ink) + "; }");
}

void paintLayer(QPainter *painter, const Theme &theme, const QString &layer, const QRectF &cell)
{
    // A layer reads NAME,ARGUMENTS*SCALE, where the arguments and the scale may be left out.
    const QStringList words = layer.section('*', 0, 0).split(',');
    qreal scale = layer.contains('*') ? layer.section('*', 1).toDouble() : 1;
    // On a tool bar the theme's icons are 22 pixels, and they leave a margin that ours don't.
    if (int(cell.height()) % 24 == 0 && !layer.contains("cursor") && !layer.contains("metering"))
        scale *= layer.startsWith("own/") ? 20.0 / 24 : 22.0 / 24;
    // In a 24 pixel cell a theme icon without a scale of its own covers 22 pixels and an own/
    // drawing 20, both centred.
    QRectF target(QPointF(), cell.size() * scale);
    target.moveCenter(cell.center());

    // The height is in logical pixels, so the @2x picture uses the same drawing as the plain one.
    QSvgRenderer renderer(drawingOf(theme, words, int(cell.height())).toUtf8());
    if (!renderer.isValid())
        fail("cannot draw " + layer);
    renderer.render(painter, target);
}

// Puts the cells side by side in one strip. Layers within a cell are split at '+' and painted in
// order, the first at the bottom. Three cells of 16 by 16 at ratio 2 give a picture of 96 by 32
// pixels.
QImage render(const Theme &theme, const QStringList &cells, QSize size, int pixelRatio)
{
    QImage image(QSize(size.width() * cells.size(), size.height()) * pixelRatio, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    // From here on all coordinates are logical pixels.
    painter.scale(pixelRatio, pixelRatio);
    for (int i = 0; i < cells.size(); ++i) {
        for (const QString &layer : cells[i].split('+'))
            paintLayer(&painter, theme, layer, QRectF(QPointF(i * size.width(), 0), size));
    }
    return image;
}

// Maps file names without suffix to cell sizes. "command" yields three variants, "32x16" one of
// that size, and "32" a square, since both sections then find the same number.
QMap<QString, QSize> variantsOf(const QString &name, const QString &size)
{
    if (size == "command")
        return { { name, { 24, 24 } }, { "small/" + name, { 16, 16 } }, { "large/" + name, { 48, 48 } } };
    return { { name, { size.section('x', 0, 0).toInt(), size.section('x', -1).toInt() } } };
}

} // namespace

int main(int argc, char **argv)
{
    // Has to be set before the application object is made; the tool then runs without a display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_LOGGING_RULES", "*.warning=false");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QGuiApplication::arguments();
    if (arguments.size() != 4)
        fail("usage: rendericons TABLE light|dark OUTPUT-FOLDER");
    const bool dark = arguments[2] == "dark";
    const Theme theme = { QFileInfo(arguments[1]).path(),
        dark ? "/usr/share/icons/breeze-dark" : "/usr/share/icons/breeze", dark ? "#eff0f1" : "#232629" };
    const QDir output(arguments[3]);

    QString list = "<RCC><qresource prefix=\"/lumora/Resources\">\n";
    // A backslash at a line's end joins it with the next. Each line holds a name, a size and then
    // the cells of the strip.
    for (const QString &line : readText(arguments[1]).remove("\\\n").split('\n', Qt::SkipEmptyParts)) {
        if (line.startsWith('#'))
            continue;
        const QStringList words = line.split(' ', Qt::SkipEmptyParts);
        const auto variants = variantsOf(words.value(0), words.value(1));
        for (auto variant = variants.begin(); variant != variants.end(); ++variant) {
            // Qt finds the @2x file by its name on dense screens.
            for (const int pixelRatio : { 1, 2 }) {
                const QString file = variant.key() + (pixelRatio == 2 ? "@2x.png" : ".png");
                output.mkpath(QFileInfo(file).path());
                if (!render(theme, words.mid(2), variant.value(), pixelRatio).save(output.filePath(file)))
                    fail("cannot write " + file);
                list += "<file>" + file + "</file>\n";
            }
        }
    }

    // Written last: a picture that fails ends the tool before this, so a new list names only
    // pictures that were saved.
    QFile file(output.filePath("icons.qrc"));
    if (!file.open(QIODevice::WriteOnly) || file.write((list + "</qresource></RCC>\n").toUtf8()) < 0)
        fail("cannot write " + file.fileName());
}
