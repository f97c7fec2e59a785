/*
 * Bundles configuration and languages into one product object. Both parts live inside it and go
 * with Release; updater and UI are null, so callers have to test for them.
 */
#include "product/CLangMgr.h"
#include "product/CProductConfig.h"

namespace {

class CProductPlatform final : public IProductPlatform {
 public:
  IProductConfig* GetConfig() override { return &config_; }
  IProductLangMgr* GetLangMgr() override { return &languages_; }
  IProductUpdater* GetUpdater() override { return nullptr; }
  IProductUI* GetUI() override { return nullptr; }
  void Release() override { delete this; }

 private:
  CProductConfig config_;
  CLangMgr languages_;
};

}  // namespace

IProductPlatform* CreateProductPlatform() { return new CProductPlatform; }
