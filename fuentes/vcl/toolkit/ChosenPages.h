#pragma once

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

private:
    unsigned signal_;
    unsigned long hook_;
};
