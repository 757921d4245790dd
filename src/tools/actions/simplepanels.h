// The option panels that several actions share.
#pragma once

#include "tools/actions/fieldpanel.h"

// Says that there is nothing to set.
class DlgConvertEmpty : public RowPanel {
public:
    explicit DlgConvertEmpty(QWidget *parent = nullptr);
};

// The parameter "value". Without a label it is the intensity.
class DlgConvertIntValue : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertIntValueClass)

public:
    DlgConvertIntValue(const QString &label, int minimum, int maximum);
};

class DlgConvertDblValue : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertDblValueClass)

public:
    DlgConvertDblValue(const QString &label, double minimum, double maximum);
};

// Three numbers, under names that the action chooses.
class DlgConvert3DblValues : public RowPanel {
public:
    struct Value {
        const char *name;
        QString label;
        double minimum, maximum;
    };

    DlgConvert3DblValues(const Value &first, const Value &second, const Value &third);
};

// "size": the side of the window that a filter looks at.
class DlgConvertFilter : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertFilterClass)

public:
    DlgConvertFilter();
};
