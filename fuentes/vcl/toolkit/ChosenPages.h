#pragma once

struct _GtkPrintOperation;
class wxPrintout;

// While it lives, pages that the user chooses in the printer's dialog are those of the whole printout. The
// toolkit counts only the chosen ones: of "3,8" it makes two pages, and finds neither the third nor the
// eighth.
class ChosenPages {
public:
    explicit ChosenPages(wxPrintout& printout);
    ~ChosenPages();
    ChosenPages(const ChosenPages&) = delete;
    ChosenPages& operator=(const ChosenPages&) = delete;

    // Called by a page that fails: nothing is printed. The toolkit would leave it empty, and go on.
    void Cancel();

private:
    wxPrintout& printout_;
    _GtkPrintOperation* printing_ = nullptr;
    unsigned signal_;
    unsigned long hook_;
};
