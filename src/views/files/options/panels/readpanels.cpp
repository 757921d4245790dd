#include "views/files/options/panels/readpanels.h"

#include "image/loadoptions.h"
#include "ui_dlgreadcraw.h"
#include "ui_dlgreadfits.h"
#include "ui_dlgreadhdri.h"
#include "ui_dlgreadjpeg.h"
#include "ui_dlgreadpcd.h"
#include "ui_dlgreadpdf.h"
#include "ui_dlgreadpsd.h"
#include "ui_dlgreadraw.h"

void DlgReadSettingsPanel::setOptions(const LoadOptions &options)
{
    LoadOptions shown = options;
    bind(FormBinder::Load, shown);
}

void DlgReadSettingsPanel::getOptions(LoadOptions &options)
{
    bind(FormBinder::Store, options);
}

namespace {

template <class Form>
class ReadPanel : public DlgReadSettingsPanel {
public:
    ReadPanel() { ui.setupUi(this); }

protected:
    Form ui;
};

class DlgReadJPEG : public ReadPanel<Ui::DlgReadJPEG> {
    void bind(FormBinder form, LoadOptions &options) override { form.field(ui.cbDCT, options.JPEGDCT); }
};

class DlgReadCRaw : public ReadPanel<Ui::DlgReadCRaw> {
    void bind(FormBinder form, LoadOptions &options) override
    {
        form.field(ui.cbRAWView, options.RAWViewingFlag);
        form.field(ui.cbRAWConvert, options.RAWFlag);
        form.field(ui.cbColorMatrix, options.RAWColorMatrix);
        form.field(ui.cbWhiteBal, options.RAWAutoBalance);
        form.field(ui.cbCameraBal, options.RAWCameraBalance);
        form.field(ui.cbAutoBright, options.RAWAutoBrightness);
        form.field(ui.cbSRGB, options.RAWsRGB);
    }
};

class DlgReadFITS : public ReadPanel<Ui::DlgReadFITS> {
    void bind(FormBinder form, LoadOptions &options) override { form.field(ui.cbSize, options.FITSMode); }
};

class DlgReadHDRI : public ReadPanel<Ui::DlgReadHDRI> {
    void bind(FormBinder form, LoadOptions &options) override { form.field(ui.sbGamma, options.HDRGamma); }
};

class DlgReadOpenEXR : public ReadPanel<Ui::DlgReadHDRI> {
    void bind(FormBinder form, LoadOptions &options) override { form.field(ui.sbGamma, options.EXRGamma); }
};

class DlgReadPCD : public ReadPanel<Ui::DlgReadPCD> {
    void bind(FormBinder form, LoadOptions &options) override { form.field(ui.cbSize, options.PCDBase); }
};

class DlgReadPDF : public ReadPanel<Ui::DlgReadPDF> {
    void bind(FormBinder form, LoadOptions &options) override
    {
        form.field(ui.sbRes, options.PDFDpi);
        form.field(ui.cbPageSize, options.PDFPageSize);
        form.field(ui.cbCIE, options.PDFCIE);
    }
};

class DlgReadPSD : public ReadPanel<Ui::DlgReadPSD> {
    void bind(FormBinder form, LoadOptions &options) override { form.field(ui.cbFixAlpha, options.PSDFixAlpha); }
};

// The values of LoadOptions::channelType.
enum ChannelType { Rgb, Bgr, Rgba, Abgr, Argb, Cmy, Cmyk, Rgb555, Rgb565, Grey = 10 };

QString channelTypeName(int type)
{
    static const char *const names[] = { "RGB", "BGR", "RGBA", "ABGR", "ARGB", "CMY", "CMYK", "5:5:5", "5:6:5" };
    return type == Grey ? QCoreApplication::translate("DlgReadRaw", "Grayscale") : names[type];
}

QList<int> channelTypes(int bits)
{
    switch (bits) {
    case 16:
        return { Grey, Rgb565, Rgb555 };
    case 24:
    case 48:
        return { Rgb, Bgr, Cmy };
    case 32:
        return { Grey, Rgba, Abgr, Argb, Cmyk };
    case 64:
        return { Rgba, Abgr, Argb, Cmyk };
    default:
        return { Grey };
    }
}

class DlgReadRaw : public ReadPanel<Ui::DlgReadRaw> {
public:
    DlgReadRaw()
    {
        onEveryChange({ ui.cbBits }, this, [this] { fillChannelTypes(); });
        onEveryChange({ ui.cbType }, this, [this] { enableLayoutControls(); });
        fillChannelTypes();
    }

private:
    void bind(FormBinder form, LoadOptions &options) override
    {
        form.choice(ui.cbBits, options.RAWBpp, depths);
        form.choice(ui.cbType, options.channelType, channelTypes(bits()));
        form.field(ui.sbWidth, options.RAWWidth);
        form.field(ui.sbHeight, options.RAWHeight);
        form.field(ui.sbOffset, options.RAWOffset);
        form.field(ui.cbByte, options.byteOrder);
        bool interleaved = options.channelOrder == 0;
        form.field(ui.cbInterleaved, interleaved);
        options.channelOrder = interleaved ? 0 : 1;
    }

    int bits() const { return depths.value(ui.cbBits->currentIndex()); }

    void fillChannelTypes()
    {
        ui.cbType->clear();
        for (int type : channelTypes(bits()))
            ui.cbType->addItem(channelTypeName(type), type);
    }

    void enableLayoutControls()
    {
        const bool oneValue = bits() <= 16 || ui.cbType->currentData() == Grey;
        const bool wideValues = oneValue ? bits() > 8 : bits() >= 48;
        ui.cbInterleaved->setEnabled(!oneValue);
        ui.lByte->setEnabled(wideValues);
        ui.cbByte->setEnabled(wideValues);
    }

    const QList<int> depths{ 8, 16, 24, 32, 48, 64 };
};

} // namespace

QList<DlgReadSettingsPanel *> createReadPanels()
{
    QList<DlgReadSettingsPanel *> panels;
    const auto add = [&panels](const QString &title, DlgReadSettingsPanel *panel) {
        panel->setWindowTitle(title);
        panels << panel;
    };
    add("JPEG", new DlgReadJPEG);
    add(QCoreApplication::translate("ReadSettingsWidget", "Camera RAW"), new DlgReadCRaw);
    if (zovFormatExists("fits"))
        add("FITS", new DlgReadFITS);
    if (zovFormatExists("hdri"))
        add("HDRI", new DlgReadHDRI);
    add("OpenEXR", new DlgReadOpenEXR);
    if (zovFormatExists("pcd"))
        add("PCD", new DlgReadPCD);
    if (zovFormatExists("pdf"))
        add("PS/PDF", new DlgReadPDF);
    add("PSD", new DlgReadPSD);
    add("RAW", new DlgReadRaw);
    return panels;
}
