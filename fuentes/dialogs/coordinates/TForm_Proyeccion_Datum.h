#pragma once
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TProyeccion.h"
#include "vcl/forms/Forms.h"

class TCheckBox;
class TEdit;
class TLabel;
class TFrame_Proyecciones;
class TStringNomFitx;
struct TRectIGd;

// Asks in which projection and datum a file that is being imported stands, and whether the other files of its
// folder come too. It shows the file's edges, as a help to guess. A box that isn't shown is clear.
class TForm_Proyeccion_Datum : public TForm {
public:
    explicit TForm_Proyeccion_Datum(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    // Nothing changes without OK. A negative datum proposes that of the last import. All files go into one
    // only with both `multiFile` and `allowAllInOne`.
    bool Ejecuta(TProyeccion& projection, int& datum, const char* title, const TRectIGd& edges,
                 bool multiFile, const TStringNomFitx& file, bool& wholeFolder, bool& allInOne,
                 bool& layerPerFile, bool offerWholeFolder, bool allowAllInOne);

    TRectCoord seen;  // what the user looks at: it may tell the zone to propose

    TFrame_Proyecciones* Frame_Proyecciones1 = nullptr;
    TLabel* LabelInfoProyeccion = nullptr;
    TEdit *EditTop = nullptr, *EditRight = nullptr, *EditLeft = nullptr, *EditBottom = nullptr;
    TCheckBox *CheckBoxImportWholeDir = nullptr, *CheckBoxAllFilesInOne = nullptr,
              *CheckBoxCreateLayerForFile = nullptr;

private:
    bool SeesZone() const;
    void ProposePlane(const TRectIGd& edges);
    void BotOkClick(TvclObject*);
    void CheckBoxImportWholeDirClick(TvclObject*);
    void CheckBoxAllFilesInOneClick(TvclObject*);

    TProyeccion projection_;
    int datum_ = 0;
    bool canJoin_ = false;
};
