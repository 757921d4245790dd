#include "tools/adjust/dlgchangedepth.h"

#include "core/settingshelper.h"
#include "tools/actions/actionregistry.h"
#include "tools/actions/dlgconvertcolors.h"
#include "tools/adjust/actionprocess.h"
#include "views/edit/bitmapviewprocess.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QPointer>
#include <QVBoxLayout>

namespace {

// A part of a picture can't have a depth of its own, so a selection doesn't count.
class BitmapProcessColorDepth : public BitmapProcessFilter {
public:
    using BitmapProcessFilter::BitmapProcessFilter;

    Bitmap &process(Bitmap &result, const Bitmap &source, const QRect &) override
    {
        return BitmapProcessFilter::process(result, source, QRect());
    }
};

} // namespace

DlgChangeDepth::DlgChangeDepth(QWidget *parent)
    : EditDialog(parent)
    , registry(std::make_shared<ActionRegistry>())
    , cbApply(new QCheckBox(QCoreApplication::translate("DlgChangeDepthClass", "Apply to image"), this))
    , options(new DlgConvertColors(this))
{
    setWindowTitle(QCoreApplication::translate("DlgChangeDepthClass", "Change color depth"));
    auto *gbProcess = new QGroupBox(this);
    auto *groupLayout = new QVBoxLayout(gbProcess);
    groupLayout->setContentsMargins(2, 2, 2, 2);
    groupLayout->addWidget(options);
    groupLayout->addStretch();
    auto *buttonBox = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    buttonBox->setObjectName("buttonBox");
    auto *layout = new QVBoxLayout(this);
    for (QWidget *widget : std::initializer_list<QWidget *>{ cbApply, gbProcess, buttonBox })
        layout->addWidget(widget);
    connect(buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(options, &DlgConvertPanel::settingsChanged, this, &DlgChangeDepth::onValueChanged);
    connect(cbApply, &QCheckBox::toggled, this, &DlgChangeDepth::onValueChanged);
}

std::unique_ptr<BitmapProcessBase> DlgChangeDepth::createProcess() const
{
    return std::make_unique<BitmapProcessColorDepth>(
        registry, registry->findByScriptName("Change_color_depth"), options->params());
}

void DlgChangeDepth::showPreview()
{
    if (cbApply->isChecked())
        previewOnImage(createProcess());
    else
        endPreview();
}

bool DlgChangeDepth::exec(BitmapViewProcess &edited)
{
    SettingsHelper helper("DepthDlg");
    QSettings &settings = helper.settings();
    helper.addPair({ cbApply, "apply", true });
    restoreDialogState(helper, this);
    // The values of the first time: a small palette that hardly shows.
    const std::pair<const char *, QVariant> fields[] = { { "method", 1 }, { "dither", 5 }, { "ncompo", 256 },
        { "alpha", 255 }, { "replace_alpha", false }, { "back_color", QColor(Qt::white) } };
    ProcessParams params;
    for (const auto &[name, value] : fields)
        params.add(name, settings.value(name, value));
    options->setParams(params);

    const QPointer<DlgChangeDepth> alive = this;
    const bool accepted = execOn(edited);
    if (!alive)
        return false;
    for (const ProcessParam &param : options->params().params)
        settings.setValue(param.name, param.value);
    saveDialogState(helper);
    return accepted && finish(*createProcess());
}

#include "moc_dlgchangedepth.cpp"
