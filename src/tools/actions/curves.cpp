// The action that bends the tones along curves, with its panel.
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/curvesview.h"
#include "tools/actions/dlgconvertcurves.h"
#include "tools/actions/libraryaction.h"

#include <QButtonGroup>

// ---- DlgConvertCurves ----

DlgConvertCurves::DlgConvertCurves(QWidget *parent)
    : DlgConvertPanel(parent)
    , view(new CurvesView(this))
{
    auto *column = new QVBoxLayout(this);
    auto *buttons = new QHBoxLayout;
    auto *group = new QButtonGroup(this);
    const auto addButton = [&](const QString &text, bool colour, bool red, bool green, bool blue) {
        auto *button = new QToolButton(this);
        button->setText(text);
        button->setCheckable(true);
        group->addButton(button);
        buttons->addWidget(button);
        // The inner lambda copies the four flags, since it runs at a click, long after addButton()
        // has returned. It listens to clicked(), which setChecked() does not emit, so code that
        // ticks a button must call setChannels() itself, as setColorMode() does.
        connect(button, &QToolButton::clicked, this, [=] { view->setChannels(colour, red, green, blue); });
        return button;
    };
    // Without `colour` the view edits the master curve whatever the other three flags say.
    luminance = addButton(tr("Luminance"), false, false, false, false);
    allColors = addButton(tr("RGB"), true, true, true, true);
    addButton(tr("Red"), true, true, false, false);
    addButton(tr("Green"), true, false, true, false);
    addButton(tr("Blue"), true, false, false, true);
    luminance->setChecked(true);
    buttons->addStretch();
    column->addLayout(buttons);

    column->addWidget(view, 1);
    auto *hint = new QLabel(tr("Right click to remove control point"), this);
    hint->setWordWrap(true);
    column->addWidget(hint);
    auto *resetButton = new QPushButton(tr("Reset"), this);
    column->addWidget(resetButton, 0, Qt::AlignLeft);
    setMinimumHeight(250);

    // The button needs no signal of its own to the outside: reset() makes the view emit updated(),
    // and the next connection passes that on as settingsChanged().
    connect(resetButton, &QPushButton::clicked, view, &CurvesView::reset);
    connect(view, &CurvesView::updated, this, &DlgConvertPanel::settingsChanged);
}

void DlgConvertCurves::setColorMode(bool on)
{
    (on ? allColors : luminance)->setChecked(true);
    view->setChannels(on, on, on, on);
}

// Writes the curves in use as curve_0 and so on. With a count of 3 these are red, green and blue,
// even if the mouse edits only one of them; the master curve is then left out.
ProcessParams DlgConvertCurves::params() const
{
    ProcessParams params;
    params["count"] = view->curveCount();
    for (int i = 0; i < view->curveCount(); ++i)
        params[QString("curve_%1").arg(i)] = curveToText(view->curve(i));
    return params;
}

void DlgConvertCurves::setParams(const ProcessParams &params)
{
    const int count = params.integer("count");
    if (count != 1 && count != 3)
        return;
    // The mode comes first, because setCurve() uses it to decide whether index 0 means the master
    // curve or the red one. A count other than 1 or 3 has left the panel as it was.
    setColorMode(count == 3);
    for (int i = 0; i < count; ++i)
        view->setCurve(i, curveFromText(params.text(QString("curve_%1").arg(i))));
}

// ---- The action ----

static int applyCurves(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    std::vector<ToneCurve> curves;
    const int count = params.integer("count");
    // Checked before the tables are built: curvesToLookupTables() writes nothing for other counts,
    // and the library would then read uninitialised bytes.
    if (count != 1 && count != 3)
        return ZOV_BAD_ARGUMENT;
    for (int i = 0; i < count; ++i)
        curves.push_back(curveFromText(params.text(QString("curve_%1").arg(i))));
    uchar tables[3 * 256];
    curvesToLookupTables(tables, curves);
    return zovApplyChannelLuts(image, nullptr, nullptr, tables);
}

static const TableAction::Row rows[] = {
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Curves"), "cmd_curves.png", newPanel<DlgConvertCurves>,
        applyCurves, nullptr },
};

void addCurves(ActionList &list)
{
    addTableActions(list, rows);
}
