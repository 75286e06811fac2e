#pragma once
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <functional>
#include <map>
#include <regex>
#include <sstream>
#include <string>
#include <vector>

// The cases of fixtures/geometry.tsv: values that other programs computed, one a line, with the command that
// gave them.
//
// Each test serves the lines that it has a function for. A function gets the numbers of the input ("lon=0.1
// lat=41") and the whole line, and answers numbers under the names of the expected ones.
struct GeometryRow {
    using Values = std::map<std::string, double>;

    std::string what, input, expected, tolerance, command;

    static Values Numbers(const std::string& t) {
        static const std::regex pair("(\\w+)=(-?[0-9.]+)");
        Values v;
        for (std::sregex_iterator i(t.begin(), t.end(), pair), end; i != end; ++i)
            v[(*i)[1]] = std::stod((*i)[2]);
        return v;
    }
};

using GeometryFunction = std::function<GeometryRow::Values(GeometryRow::Values, const GeometryRow&)>;

// Runs every line whose first column begins with a name of the table. Each name must serve a line.
inline void CheckGeometryRows(const std::map<std::string, GeometryFunction>& functions) {
    std::ifstream file(TEST_FIXTURES "/geometry.tsv");
    std::map<std::string, int> served;
    for (std::string line; std::getline(file, line);) {
        GeometryRow r;
        std::istringstream columns(line);
        for (std::string* c : {&r.what, &r.input, &r.expected, &r.tolerance, &r.command})
            std::getline(columns, *c, '\t');
        for (const auto& [name, function] : functions) {
            if (!r.what.starts_with(name)) continue;
            ++served[name];
            SCOPED_TRACE(line);
            GeometryRow::Values result = function(GeometryRow::Numbers(r.input), r);
            // "0.002 m" for all values, or one tolerance for each: "2e-4 rel;0.02 deg"
            std::istringstream tolerances(r.tolerance);
            double limit = 0;
            std::string unit;
            std::vector<std::string> order;
            static const std::regex names("(\\w+)=");
            for (std::sregex_iterator i(r.expected.begin(), r.expected.end(), names), end; i != end; ++i)
                order.push_back((*i)[1]);
            const GeometryRow::Values expected = GeometryRow::Numbers(r.expected);
            for (const std::string& value : order) {
                if (std::string t; std::getline(tolerances, t, ';')) std::istringstream(t) >> limit >> unit;
                const double e = expected.at(value);
                ASSERT_TRUE(result.contains(value)) << value;
                EXPECT_NEAR(result[value], e, unit == "rel" ? limit * std::fabs(e) : limit) << value;
            }
        }
    }
    for (const auto& [name, function] : functions) EXPECT_GT(served[name], 0) << name;
}
