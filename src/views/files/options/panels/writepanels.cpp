#include "views/files/options/panels/writepanels.h"

#include "core/knownformats.h"
#include "image/loadoptions.h"
#include "ui_dlgwriteavif.h"
#include "ui_dlgwritebmp.h"
#include "ui_dlgwritegif.h"
#include "ui_dlgwriteheic.h"
#include "ui_dlgwritejp2k.h"
#include "ui_dlgwritejpeg.h"
#include "ui_dlgwritejpegxl.h"
#include "ui_dlgwritejpegxr.h"
#include "ui_dlgwritepcx.h"
#include "ui_dlgwritepdf.h"
#include "ui_dlgwritepng.h"
#include "ui_dlgwritetga.h"
#include "ui_dlgwritetiff.h"
#include "ui_dlgwritewebp.h"

void DlgWriteSettingsPanel::setOptions(const SaveSettings &options)
{
    SaveSettings shown = options;
    bind(FormBinder::Load, shown);
}

void DlgWriteSettingsPanel::getOptions(SaveSettings &options)
{
    bind(FormBinder::Store, options);
}

namespace {

template <class Form>
class WritePanel : public DlgWriteSettingsPanel {
public:
    WritePanel() { ui.setupUi(this); }

protected:
    void announce(const QList<QWidget *> &controls)
    {
        onEveryChange(controls, this, [this] { emit settingsChanged(); });
    }

    void offerQuality(QRadioButton *mode, QSlider *slider, QSpinBox *spin)
    {
        linkSlider(slider, spin);
        enableWith(mode, { slider, spin, ui.labelLow, ui.labelBest });
    }

    // For the formats whose quality 100 stands for lossless.
    void bindQualityOrLossless(FormBinder form, int &quality)
    {
        bool lossless = quality == 100;
        form.either(ui.rbLossless, ui.rbQuality, lossless);
        form.field(ui.sbQuality, quality);
        if (lossless)
            quality = 100;
    }

    Form ui;
};

class DlgWriteAvif : public WritePanel<Ui::DlgWriteAvif> {
public:
    DlgWriteAvif()
    {
        offerQuality(ui.rbQuality, ui.hsQuality, ui.sbQuality);
        announce({ ui.sbQuality, ui.cbFormat, ui.sbSpeed });
    }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        bindQualityOrLossless(form, options.AvifQuality);
        form.field(ui.cbFormat, options.AvifFormat);
        form.field(ui.sbSpeed, options.AvifSpeed);
    }
};

class DlgWriteBMP : public WritePanel<Ui::DlgWriteBMPClass> {
public:
    DlgWriteBMP() { announce({ ui.cbBmpRle, ui.cbBmpOs2 }); }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        form.field(ui.cbBmpRle, options.BMPCompress);
        form.field(ui.cbBmpOs2, options.OS2Header);
    }
};

class DlgWriteGIF : public WritePanel<Ui::DlgWriteGIFClass> {
public:
    DlgWriteGIF() { announce({ ui.cbGifInter, ui.cbGif87 }); }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        form.field(ui.cbGifInter, options.GIFInterlaced);
        form.field(ui.cbGif87, options.GIF87aHeader);
    }
};

class DlgWriteHeic : public WritePanel<Ui::DlgWriteHeic> {
public:
    DlgWriteHeic()
    {
        offerQuality(ui.rbQuality, ui.hsQuality, ui.sbQuality);
        announce({ ui.sbQuality });
    }

private:
    void bind(FormBinder form, SaveSettings &options) override { bindQualityOrLossless(form, options.HeicQuality); }
};

class DlgWriteJPEG : public WritePanel<Ui::DlgWriteJPEGClass> {
public:
    explicit DlgWriteJPEG(bool showJpegli)
        : canSwitchEncoder(showJpegli && zovFormatExists("jpegli"))
    {
        linkSlider(ui.hsJpegQuality, ui.sbJpegQuality);
        // Who chooses a quality wants it.
        connect(ui.sbJpegQuality, qOverload<int>(&QSpinBox::valueChanged), ui.cbEstimated,
            [this] { ui.cbEstimated->setChecked(false); });
        ui.cbJpegli->setHidden(!canSwitchEncoder);
        ui.cbEstimated->setHidden(!showJpegli);
        if (showJpegli) {
            enableWith(ui.cbJpegli, { ui.cbUseXYB });
            ui.cbUseXYB->setHidden(!canSwitchEncoder);
            connect(ui.cbJpegli, &QCheckBox::toggled, ui.cbEstimated, &QWidget::setDisabled);
        }
    }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        if (canSwitchEncoder)
            form.field(ui.cbJpegli, options.useJPEGli);
        form.field(ui.sbJpegQuality, options.JPEGQuality);
        form.field(ui.cbJpegProgressive, options.JPEGProgressive);
        form.field(ui.cbJpegOptimize, options.JPEGOptimizeHuffmanTable);
        form.field(ui.cbJpegMethod, options.JPEGDCTMethod);
        form.field(ui.sbJpegFactor, options.JPEGSmoothFactor);
        form.field(ui.cbJpegSampling, options.JPEGSubSampling);
        form.field(ui.cbRebuild, options.JPEGRebuildThumb);
        form.field(ui.cbEstimated, options.useOriginalJPEGQuality);
        form.field(ui.cbUseXYB, options.useXYB);
        if (!form.isLoading())
            LoadOptions::instance()->useOriginalJPEGQuality = options.useOriginalJPEGQuality;
    }

    const bool canSwitchEncoder;
};

class DlgWriteJP2K : public WritePanel<Ui::DlgWriteJP2KClass> {
public:
    DlgWriteJP2K()
    {
        offerQuality(ui.rbJp2Quality, ui.hsJp2Quality, ui.sbJp2Quality);
        enableWith(ui.rbJp2Rate, { ui.sbJp2Rate });
        enableWith(ui.rbJp2Size, { ui.sbJp2Size });
        announce({ ui.sbJp2Quality, ui.rbJp2Lossless, ui.rbJp2Quality, ui.rbJp2Rate, ui.rbJp2Size });
    }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        form.choice(options.JP2KMode,
            { { ui.rbJp2Lossless, 0 }, { ui.rbJp2Quality, 1 }, { ui.rbJp2Rate, 2 }, { ui.rbJp2Size, 3 } });
        form.field(ui.sbJp2Quality, options.JP2KQuality);
        form.field(ui.sbJp2Rate, options.JP2KRatio);
        form.field(ui.sbJp2Size, options.JP2KFileSize);
    }
};

class DlgWriteJPEGXL : public WritePanel<Ui::DlgWriteJPEGXLClass> {
public:
    DlgWriteJPEGXL()
    {
        offerQuality(ui.rbQuality, ui.hsQuality, ui.sbQuality);
        announce({ ui.sbQuality, ui.rbQuality, ui.sbCompression });
    }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        form.either(ui.rbLossless, ui.rbQuality, options.JpegXLLossless);
        form.field(ui.sbQuality, options.JpegXLQuality);
        form.field(ui.sbCompression, options.JpegXLEffort);
    }
};

class DlgWriteJpegXR : public WritePanel<Ui::DlgWriteJpegXR> {
public:
    DlgWriteJpegXR()
    {
        linkSlider(ui.hsQuality, ui.sbQuality);
        announce({ ui.sbQuality, ui.cbColor, ui.cbFilter });
    }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        form.field(ui.sbQuality, options.JpegXRQuality);
        form.field(ui.cbColor, options.JpegXRColorFormat);
        form.field(ui.cbFilter, options.JpegXRFilter);
    }
};

class DlgWritePCX : public WritePanel<Ui::DlgWritePCXClass> {
public:
    DlgWritePCX() { announce({ ui.cbPcxRle }); }

private:
    void bind(FormBinder form, SaveSettings &options) override { form.field(ui.cbPcxRle, options.PCXCompress); }
};

class DlgWritePDF : public WritePanel<Ui::DlgWritePDFClass> {
public:
    DlgWritePDF() { announce({ ui.cbCompBW, ui.cbCompGrey, ui.cbCompColor, ui.sbQuality }); }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        form.field(ui.cbCompBW, options.PDFBinaryCompress);
        form.field(ui.cbCompGrey, options.PDFGreyscaleCompress);
        form.field(ui.cbCompColor, options.PDFColorCompress);
        form.field(ui.sbQuality, options.PDFJpegQuality);
    }
};

class DlgWritePNG : public WritePanel<Ui::DlgWritePNGClass> {
public:
    DlgWritePNG() { announce({ ui.cbPngInter, ui.sbPngComp, ui.cbPngFilter }); }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        form.field(ui.cbPngInter, options.PNGInterlaced);
        form.field(ui.sbPngComp, options.PNGCompressionLevel);
        form.field(ui.cbPngFilter, options.PNGFilter);
    }
};

class DlgWriteTGA : public WritePanel<Ui::DlgWriteTGAClass> {
public:
    DlgWriteTGA() { announce({ ui.cbTgaRle }); }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        form.field(ui.cbTgaRle, options.TGACompress);
        form.field(ui.cbTgaBottom, options.TGABottomUp);
    }
};

class DlgWriteTIFF : public WritePanel<Ui::DlgWriteTIFFClass> {
public:
    DlgWriteTIFF()
    {
        constexpr int jpegItem = 5;
        onEveryChange(
            { ui.cbTiffComp2 }, this, [this] { ui.sbQuality->setEnabled(ui.cbTiffComp2->currentIndex() == jpegItem); });
        announce({ ui.cbTiffComp1, ui.cbTiffComp2, ui.cbOneStrip, ui.sbQuality });
    }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        form.field(ui.sbQuality, options.TIFFQuality);
        form.field(ui.cbOneStrip, options.TIFFOnlyOneStrip);
        form.field(ui.cbTiffComp2, options.TIFFCompress);
        form.field(ui.cbTiffComp1, options.TIFFBinaryCompress);
    }
};

class DlgWriteWebP : public WritePanel<Ui::DlgWriteWebPClass> {
public:
    DlgWriteWebP()
    {
        offerQuality(ui.rbQuality, ui.hsQuality, ui.sbQuality);
        enableWith(ui.rbSize, { ui.sbSize });
        announce({ ui.sbQuality, ui.sbSize, ui.sbCompress, ui.sbStrength, ui.sbSharpness, ui.rbQuality, ui.rbLossless,
            ui.rbSize, ui.cbPreset });
    }

private:
    void bind(FormBinder form, SaveSettings &options) override
    {
        form.choice(options.WebPMethod, { { ui.rbLossless, 2 }, { ui.rbQuality, 0 }, { ui.rbSize, 1 } });
        form.field(ui.sbQuality, options.WebPQuality);
        form.field(ui.sbSize, options.WebPFileSize);
        form.field(ui.sbCompress, options.WebPCompress);
        form.field(ui.sbStrength, options.WebPStrength);
        form.field(ui.sbSharpness, options.WebPSharpness);
        form.field(ui.cbPreset, options.WebPPreset);
        form.field(ui.cbUseSharpYuv, options.WebPSharpYuv);
    }
};

template <class Panel, auto... arguments>
DlgWriteSettingsPanel *create()
{
    return new Panel(arguments...);
}

enum TabRule { Always, WhenAvailable, Never };

const struct PanelRow {
    const char *title;
    KnownFormat::Id format;
    TabRule tab;
    DlgWriteSettingsPanel *(*create)();
} panelRows[] = {
    { "AVIF", KnownFormat::Avif, WhenAvailable, create<DlgWriteAvif> },
    { "BMP", KnownFormat::Bmp, Always, create<DlgWriteBMP> },
    { "GIF", KnownFormat::Gif, Always, create<DlgWriteGIF> },
    { "HEIC", KnownFormat::Heic, WhenAvailable, create<DlgWriteHeic> },
    { "JPEG", KnownFormat::Jpeg, Always, create<DlgWriteJPEG, true> },
    { "JPEG", KnownFormat::Guetzli, Never, create<DlgWriteJPEG, false> },
    { "JPEG", KnownFormat::Jpegli, Never, create<DlgWriteJPEG, false> },
    { "JPEG-2000", KnownFormat::Jp2, WhenAvailable, create<DlgWriteJP2K> },
    { "JPEG-XL", KnownFormat::JpegXl, WhenAvailable, create<DlgWriteJPEGXL> },
    { "JPEG-XR", KnownFormat::Jxr, Always, create<DlgWriteJpegXR> },
    { "PCX", KnownFormat::Pcx, Always, create<DlgWritePCX> },
    { "PDF", KnownFormat::Pdf, Always, create<DlgWritePDF> },
    { "PNG", KnownFormat::Png, Always, create<DlgWritePNG> },
    { "TGA", KnownFormat::Tga, Always, create<DlgWriteTGA> },
    { "TIFF", KnownFormat::Tiff, Always, create<DlgWriteTIFF> },
    { "WebP", KnownFormat::WebP, WhenAvailable, create<DlgWriteWebP> },
};

DlgWriteSettingsPanel *createPanel(const PanelRow &row)
{
    DlgWriteSettingsPanel *panel = row.create();
    panel->formatIndex = knownFormatIndex(row.format);
    panel->setWindowTitle(row.title);
    return panel;
}

} // namespace

DlgWriteSettingsPanel *createWritePanel(int formatIndex)
{
    for (const PanelRow &row : panelRows) {
        if (formatIndex >= 0 && knownFormatIndex(row.format) == formatIndex)
            return createPanel(row);
    }
    return nullptr;
}

QList<DlgWriteSettingsPanel *> createWritePanels()
{
    QList<DlgWriteSettingsPanel *> panels;
    for (const PanelRow &row : panelRows) {
        if (row.tab == Always || (row.tab == WhenAvailable && isKnownFormatAvailable(row.format)))
            panels << createPanel(row);
    }
    return panels;
}

#include "moc_writepanels.cpp"
