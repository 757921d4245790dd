#include "tools/adjust/tonepanels.h"

#include "core/recordstream.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/curvesview.h"
#include "tools/actions/dlgconvertcurves.h"
#include "tools/actions/dlgconvertlevels.h"
#include "views/edit/bitmapprocesses.h"

using ColorTables = std::array<uchar, 3 * 256>; // red, green, blue

static std::unique_ptr<BitmapProcessBase> createTablesProcess(const ColorTables &tables)
{
    return std::make_unique<ZovBitmapProcess>([tables](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) {
        return zovApplyChannelLuts(source, target, area, tables.data());
    });
}

// Both kinds of presets have this version.
constexpr int stateVersion = 2;

static bool readVersion(QDataStream &stream)
{
    int version = 0;
    stream >> version;
    return stream.status() == QDataStream::Ok && version == stateVersion;
}

// ---- DlgCurvesPanel ----

DlgCurvesPanel::DlgCurvesPanel(DlgConvertCurves *curves)
    : DlgProcessPanel(nullptr, curves)
    , curves(curves)
{
    curves->setMinimumHeight(320); // also below the previews
}

std::unique_ptr<BitmapProcessBase> DlgCurvesPanel::createProcess() const
{
    ColorTables tables;
    curves->editor()->lookupTables(tables.data());
    return createTablesProcess(tables);
}

QByteArray DlgCurvesPanel::saveState() const
{
    const CurvesView *editor = curves->editor();
    QByteArray state;
    RecordStream stream(&state);
    stream << stateVersion << editor->curveCount();
    for (int i = 0; i < editor->curveCount(); ++i) {
        const ToneCurve curve = editor->curve(i);
        stream << int(curve.size());
        for (const CurvePoint &point : curve)
            stream << point.x << point.y;
    }
    return state;
}

static ToneCurve readCurve(QDataStream &stream)
{
    ToneCurve curve;
    int count = 0;
    stream >> count;
    while (count-- > 0 && stream.status() == QDataStream::Ok) {
        CurvePoint point = {};
        stream >> point.x >> point.y;
        // Also false for what is no number.
        if (point.x >= 0 && point.x <= 1 && point.y >= 0 && point.y <= 1)
            curve.push_back(point);
    }
    return stream.status() == QDataStream::Ok && curve.size() > 1 ? curve : ToneCurve();
}

bool DlgCurvesPanel::restoreState(const QByteArray &state)
{
    RecordStream stream(state);
    if (!readVersion(stream))
        return false;
    int count = 0;
    stream >> count;
    curves->setColorMode(count == 3);
    for (int i = 0; i < curves->editor()->curveCount(); ++i)
        curves->editor()->setCurve(i, readCurve(stream));
    return true;
}

void DlgCurvesPanel::reset()
{
    curves->editor()->reset();
}

void DlgCurvesPanel::setBitmap(const Bitmap &image)
{
    unsigned counts[4][256] = {};
    zovComputeHistogram(image.zovBitmap(), counts);
    QVector<QVector<int>> histogram;
    for (const auto &channel : counts)
        histogram << QVector<int>(std::begin(channel), std::end(channel));
    curves->editor()->setHistogram(histogram);
}

// ---- DlgLevelsPanel ----

DlgLevelsPanel::DlgLevelsPanel(DlgConvertLevels *levels)
    : DlgProcessPanel(nullptr, levels)
    , levels(levels)
{
}

std::unique_ptr<BitmapProcessBase> DlgLevelsPanel::createProcess() const
{
    ColorTables tables;
    levelsToLookupTables(tables.data(), levels->levels().data());
    return createTablesProcess(tables);
}

QByteArray DlgLevelsPanel::saveState() const
{
    QByteArray state;
    RecordStream stream(&state);
    stream << stateVersion;
    for (const LevelsChannel &channel : levels->levels())
        stream << channel.inLow << channel.inHigh << channel.gamma << channel.outLow << channel.outHigh;
    return state;
}

bool DlgLevelsPanel::restoreState(const QByteArray &state)
{
    RecordStream stream(state);
    if (!readVersion(stream))
        return false;
    LevelsOfChannels stored;
    for (LevelsChannel &channel : stored)
        stream >> channel.inLow >> channel.inHigh >> channel.gamma >> channel.outLow >> channel.outHigh;
    levels->setLevels(stored);
    return true;
}

void DlgLevelsPanel::reset()
{
    levels->setLevels(LevelsOfChannels());
}

void DlgLevelsPanel::setBitmap(const Bitmap &image)
{
    picture = image;
    levels->showHistogram(picture.zovBitmap());
}
